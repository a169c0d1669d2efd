#pragma once

#include "LQLabel.h"

// A label to click. While the pointer is over it in the active window it takes
// its hover colour and, unless told otherwise, a line below.
class LQLinkLabel : public LQLabel {
    Q_OBJECT
public:
    explicit LQLinkLabel(QWidget* parent = nullptr);
    explicit LQLinkLabel(const QString& text, QWidget* parent = nullptr);

    void setHoverTextColor(const QColor& color);
    void setUnderlinesWhenHover(bool underlines);
    // Takes the place of the present text while the pointer is over it, as it
    // is: neither colour nor line is added. Goes with that text.
    void setHoveredAttributedText(const LQAttributedString& text);

signals:
    void clicked();

protected:
    LQAttributedString shownText() const override;
    QColor shownColor() const override;
    void paintEvent(QPaintEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    struct {
        LQAttributedString resting, shown;
    } hoverText_;
    QColor hoverColor_;
    bool underlines_ = true;
    bool hovered_ = false;
    bool pressed_ = false;
};
