#pragma once

#include "LQTextBox.h"

class LineEdit;

// A line of text or a password in a rounded box, with room for a view at its left.
class LQInput : public LQTextBox {
    Q_OBJECT
public:
    explicit LQInput(QWidget* parent = nullptr);

    // "text" or "password".
    void setType(const QString& type);
    QString type() const;

    QString text() const override;
    void setText(const QString& text) override;
    QString placeholder() const;
    void setPlaceholder(const QString& text);

    // The text's distance from the box or from the left view.
    void setCaretLeading(int points);
    QWidget* leftView() const { return left_; }
    // The input owns it and keeps its width.
    void setLeftView(QWidget* view);

    QSize sizeHint() const override;

protected:
    void colorText() override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    void layoutSubviews();

    LineEdit* field_;
    QWidget* left_ = nullptr;
    int caretLeading_ = 8;
};
