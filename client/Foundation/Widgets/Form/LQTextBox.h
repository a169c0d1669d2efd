#pragma once

#include "ILQInput.h"
#include "Widgets/Style/LQStyledView.h"

// The rounded box around text that the user types, and its colours: what
// LQInput and LQTextView have in common.
class LQTextBox : public QWidget, public LQStyledView, public ILQInput {
    Q_OBJECT
    Q_PROPERTY(QColor textColor READ textColor WRITE setTextColor)
    Q_PROPERTY(QColor backgroundColor READ backgroundColor WRITE setBackgroundColor)
    Q_PROPERTY(QColor borderColor READ borderColor WRITE setBorderColor)
    Q_PROPERTY(QColor tintColor READ tintColor WRITE setTintColor)
public:
    virtual QString text() const = 0;
    virtual void setText(const QString& text) = 0;

    QWidget* inputView() override { return this; }
    QVariant value() const override { return text(); }
    void setValue(const QVariant& value) override { setText(value.toString()); }
    bool isEmpty() const override { return text().isEmpty(); }

    QColor textColor() const { return colors_.text; }
    void setTextColor(const QColor& color);
    QColor backgroundColor() const { return colors_.background; }
    void setBackgroundColor(const QColor& color);
    QColor borderColor() const { return colors_.border; }
    void setBorderColor(const QColor& color);
    // The caret's.
    QColor tintColor() const { return colors_.tint; }
    void setTintColor(const QColor& color);
    void setBorderWidth(double width);
    void setCornerRadius(double radius);

protected:
    explicit LQTextBox(QWidget* parent);
    // Hands the colours of text and caret to the editor inside.
    virtual void colorText() = 0;
    // With this input as the sender.
    void post(const QString& notification);
    void paintEvent(QPaintEvent* event) override;

private:
    struct {
        QColor text, background, border, tint;
    } colors_;
    double borderWidth_ = 1;
    double cornerRadius_ = 2;
};
