#pragma once

#include "ILQInput.h"
#include "Style/LQStyledView.h"

class LineEdit;

// A line of text or a password in a rounded box, with room for a view at its left.
class LQInput : public QWidget, public LQStyledView, public ILQInput {
    Q_OBJECT
    Q_PROPERTY(QColor textColor READ textColor WRITE setTextColor)
    Q_PROPERTY(QColor backgroundColor READ backgroundColor WRITE setBackgroundColor)
    Q_PROPERTY(QColor borderColor READ borderColor WRITE setBorderColor)
    Q_PROPERTY(QColor tintColor READ tintColor WRITE setTintColor)
public:
    explicit LQInput(QWidget* parent = nullptr);

    // "text" or "password".
    void setType(const QString& type);
    QString type() const;

    QString text() const;
    void setText(const QString& text);
    QString placeholder() const;
    void setPlaceholder(const QString& text);

    QWidget* inputView() override { return this; }
    QVariant value() const override { return text(); }
    void setValue(const QVariant& value) override { setText(value.toString()); }
    bool isEmpty() const override { return text().isEmpty(); }

    QColor textColor() const { return colors.text; }
    void setTextColor(const QColor& color);
    QColor backgroundColor() const { return colors.background; }
    void setBackgroundColor(const QColor& color);
    QColor borderColor() const { return colors.border; }
    void setBorderColor(const QColor& color);
    // The caret's.
    QColor tintColor() const { return colors.tint; }
    void setTintColor(const QColor& color);
    void setBorderWidth(double width);
    void setCornerRadius(double radius);

    // The text's distance from the box or from the left view.
    void setCaretLeading(int points);
    QWidget* leftView() const { return left; }
    // The input owns it and keeps its width.
    void setLeftView(QWidget* view);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    void post(const QString& notification);
    void layoutSubviews();

    struct {
        QColor text, background, border, tint;
    } colors;
    LineEdit* field;
    QWidget* left = nullptr;
    int caretLeading = 8;
    double borderWidth = 1;
    double cornerRadius = 2;
};
