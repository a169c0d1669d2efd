#pragma once

#include <QLineEdit>

class Caret;

// A bare line edit for fields that draw their own box, with a caret in a colour
// of its own.
class LineEdit : public QLineEdit {
    Q_OBJECT
public:
    explicit LineEdit(QWidget* parent = nullptr);

    void setTextColor(const QColor& color);
    void setPlaceholderColor(const QColor& color);
    void setCaretColor(const QColor& color);
    void setHidesText(bool hides); // as a password

signals:
    void editingBegan();
    void editingEnded();

protected:
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void setColor(QPalette::ColorRole role, const QColor& color);
    void fitFont();

    Caret* caret_;
    bool editing_ = false;
};
