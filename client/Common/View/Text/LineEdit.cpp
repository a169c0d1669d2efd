/*
 * A text field that paints its own caret, so the caret can differ in colour from the text. The
 * style gives Qt's caret no width, paintEvent draws a replacement over the finished field, and a
 * timer flips caretShown to make it blink. Focus, typing and cursor movement lead to showCaret,
 * which starts the cycle again with the caret visible.
 */
#include "LineEdit.h"

#include "Style/LQStyle.h"

#include <QApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QTimerEvent>

namespace {

// QLineEdit draws its caret in the text's colour; without a width it draws none.
class CaretlessStyle : public QProxyStyle {
public:
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        return metric == PM_TextCursorWidth ? 0 : QProxyStyle::pixelMetric(metric, option, widget);
    }
};

QStyle* caretlessStyle() {
    // Shared by the fields and owned by qApp; the QPointer turns null when qApp deletes it.
    static QPointer<QStyle> style;
    if (!style) {
        style = new CaretlessStyle;
        style->setParent(qApp);
    }
    return style;
}

} // namespace

LineEdit::LineEdit(QWidget* parent) : QLineEdit(parent) {
    setStyle(caretlessStyle());
    setFrame(false);
    setColor(QPalette::Base, Qt::transparent);
    setFont(LQStyle::currentStyle()->F12);
    connect(this, &QLineEdit::cursorPositionChanged, this, &LineEdit::showCaret);
    connect(this, &QLineEdit::textChanged, this, &LineEdit::showCaret);
}

void LineEdit::setColor(QPalette::ColorRole role, const QColor& color) {
    QPalette colors = palette();
    colors.setColor(role, color);
    setPalette(colors);
}

void LineEdit::setTextColor(const QColor& color) {
    setColor(QPalette::Text, color);
}

void LineEdit::setPlaceholderColor(const QColor& color) {
    setColor(QPalette::PlaceholderText, color);
}

void LineEdit::setCaretColor(const QColor& color) {
    caretColor = color;
    QColor selection = color;
    selection.setAlphaF(0.25f);
    setColor(QPalette::Highlight, selection);
    // Copied at this moment: a later setTextColor doesn't change the colour of selected text.
    setColor(QPalette::HighlightedText, palette().color(QPalette::Text));
}

void LineEdit::paintEvent(QPaintEvent* event) {
    QLineEdit::paintEvent(event);
    if (!caretShown || !hasFocus() || isReadOnly() || hasSelectedText())
        return;
    // The rectangle that Qt gives is wide enough for an update, not the caret's own.
    const QRect place = cursorRect();
    const QFontMetrics metrics(font());
    const int height = std::min(place.height(), metrics.height());
    // QRect's centre is a whole pixel, and 0.5 moves to its middle: centre 10 and height 16 give a
    // bar from 2.5 to 18.5.
    QPainter(this).fillRect(QRectF(place.center().x(), place.center().y() - height / 2.0 + 0.5, 1.5, height),
                            caretColor);
}

void LineEdit::showCaret() {
    if (!hasFocus())
        return;
    caretShown = true;
    // The flash time covers on and off, so 1000 ms means a flip every 500. Starting again while
    // typing keeps the caret from vanishing.
    if (const int period = QApplication::cursorFlashTime(); period > 0)
        blink.start(period / 2, this);
    update();
}

void LineEdit::timerEvent(QTimerEvent* event) {
    // QLineEdit runs timers of its own, which have to reach it.
    if (event->timerId() != blink.timerId())
        return QLineEdit::timerEvent(event);
    caretShown = !caretShown;
    update();
}

void LineEdit::focusInEvent(QFocusEvent* event) {
    QLineEdit::focusInEvent(event);
    showCaret();
    // Still true after the menu had the keyboard, so coming back from it announces no second
    // beginning.
    if (!std::exchange(editing, true))
        emit editingBegan();
}

void LineEdit::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    blink.stop();
    caretShown = false;
    // The field's own menu only borrows the keyboard.
    if (event->reason() != Qt::PopupFocusReason && std::exchange(editing, false))
        emit editingEnded();
}
