/*
 * Declares a multi-line input that serves forms through ILQInput, with its value being the plain
 * text. Its look can be set through Qt properties, whose setters keep the colour in one struct and
 * either recolour the inner edit or repaint the box.
 */
#pragma once

#include "ILQInput.h"
#include "Style/LQStyledView.h"

// Defined in the source file only, so users of this header do not depend on QTextEdit.
class TextEdit;

// Several lines of text in a rounded box. Return and Tab are part of the text.
class LQTextView : public QWidget, public LQStyledView, public ILQInput {
    Q_OBJECT
    Q_PROPERTY(QColor textColor READ textColor WRITE setTextColor)
    Q_PROPERTY(QColor backgroundColor READ backgroundColor WRITE setBackgroundColor)
    Q_PROPERTY(QColor borderColor READ borderColor WRITE setBorderColor)
    Q_PROPERTY(QColor tintColor READ tintColor WRITE setTintColor)
public:
    explicit LQTextView(QWidget* parent = nullptr);

    QString text() const;
    // Unlike the user's typing this is not announced.
    void setText(const QString& text);
    // Also becomes the edit's accessible name, replacing an earlier one.
    void setPlaceholder(const QString& text);

    QWidget* inputView() override { return this; }
    QVariant value() const override { return text(); }
    void setValue(const QVariant& value) override { setText(value.toString()); }
    // Spaces and line breaks count as content.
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

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {120, 54}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void post(const QString& notification);
    // Passes text and tint on to the edit; call it after changing either.
    void colorText();

    struct {
        QColor text, background, border, tint;
    } colors;
    // A child of this widget, which deletes it.
    TextEdit* edit;
};
