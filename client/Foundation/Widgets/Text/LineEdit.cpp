#include "LineEdit.h"

#include "Caret.h"
#include "EditMenu.h"
#include "Widgets/Style/LQStyle.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QProxyStyle>

namespace {

// QLineEdit draws its caret in the text's colour; without a width it draws none.
class LineEditStyle : public QProxyStyle {
public:
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        return metric == PM_TextCursorWidth ? 0 : QProxyStyle::pixelMetric(metric, option, widget);
    }
};

QStyle* lineEditStyle() {
    static QPointer<QStyle> style;
    if (!style) {
        style = new LineEditStyle;
        style->setParent(qApp);
    }
    return style;
}

} // namespace

LineEdit::LineEdit(QWidget* parent) : QLineEdit(parent), caret_(new Caret(this)) {
    setStyle(lineEditStyle());
    setFrame(false);
    setColor(QPalette::Base, Qt::transparent);
    setFont(LQStyle::currentStyle()->F12);
    const auto showCaret = [this] {
        if (hasFocus())
            caret_->show();
    };
    connect(this, &QLineEdit::cursorPositionChanged, this, showCaret);
    connect(this, &QLineEdit::selectionChanged, this, showCaret);
    connect(this, &QLineEdit::textChanged, this, [this] {
        fitFont();
        // Outside editing a long text shows how it begins.
        if (!hasFocus())
            setCursorPosition(0);
    });
}

void LineEdit::setHidesText(bool hides) {
    setEchoMode(hides ? Password : Normal);
    fitFont();
}

void LineEdit::fitFont() {
    // The dots that stand for a password are as large as the font's Chinese letters.
    const int pixels = echoMode() == Password && !text().isEmpty() ? 8 : 12;
    if (font().pixelSize() != pixels)
        setFont(LQStyle::fontWithSize(pixels));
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
    caret_->setColor(color);
    QColor selection = color;
    selection.setAlphaF(0.25f);
    setColor(QPalette::Highlight, selection);
    setColor(QPalette::HighlightedText, palette().color(QPalette::Text));
}

void LineEdit::paintEvent(QPaintEvent* event) {
    QLineEdit::paintEvent(event);
    if (!isReadOnly() && !hasSelectedText())
        caret_->paint(cursorRect());
}

void LineEdit::contextMenuEvent(QContextMenuEvent* event) {
    EditMenu::exec(*this, event->globalPos());
}

void LineEdit::focusInEvent(QFocusEvent* event) {
    QLineEdit::focusInEvent(event);
    // Given the keyboard by the program, typing goes on where the text ends.
    if (event->reason() == Qt::OtherFocusReason)
        end(false);
    caret_->show();
    if (!std::exchange(editing_, true))
        emit editingBegan();
}

void LineEdit::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    caret_->hide();
    // The field's own menu only borrows the keyboard.
    if (event->reason() != Qt::PopupFocusReason && std::exchange(editing_, false))
        emit editingEnded();
}
