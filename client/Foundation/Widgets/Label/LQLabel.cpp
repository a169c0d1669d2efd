/*
 * Measures and draws text whose parts may have formats of their own, leaving QLabel with a plain
 * copy of the string. The setters store state and ask for a repaint; painting takes its text and
 * colour from shownText() and shownColor(), which subclasses can override, and passes the text to
 * layOutShown(), which keeps the finished layout until something in Look changes. The size hints
 * measure normalText_ in a layout of their own through the same layOut(), so highlighting doesn't
 * change the size asked for.
 */
#include "LQLabel.h"

#include "Widgets/Style/LQStyle.h"

#include <QPainter>
#include <cmath>

LQAttributedString& LQAttributedString::add(const QTextCharFormat& format, int start, int length) {
    // The end is worked out from the text as it is now: with 10 characters and start 4, a negative
    // length becomes 6. So the text has to be in place before formats are added.
    formats.append({start, length < 0 ? int(text.size()) - start : length, format});
    return *this;
}

LQAttributedString& LQAttributedString::addColor(const QColor& color, int start, int length) {
    QTextCharFormat format;
    format.setForeground(color);
    return add(format, start, length);
}

LQLabel::LQLabel(QWidget* parent) : LQLabel(QString(), parent) {}

LQLabel::LQLabel(const QString& text, QWidget* parent) : QLabel(parent) {
    setTextFormat(Qt::PlainText);
    setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    setFont(LQStyle::currentStyle()->F12);
    normalText_ = text;
    QLabel::setText(text);
}

void LQLabel::setText(const QString& text) {
    setAttributedStringValue(text);
}

void LQLabel::setAttributedStringValue(const LQAttributedString& text) {
    if (normalText_ == text)
        return;
    normalText_ = text;
    // QLabel's own copy is what accessibility tools read; setting it asks for a new layout.
    QLabel::setText(text.text);
    updateGeometry();
    update();
}

void LQLabel::setTextColor(const QColor& color) {
    // Comes before the comparison, so that setting the colour the label already has is recorded
    // too.
    markCustomized("textColor");
    if (normalColor_ == color)
        return;
    normalColor_ = color;
    update();
}

void LQLabel::setTextStyle(const QString& name) {
    LQTextStyle::apply(name, *this, &LQLabel::setTextColor);
}

void LQLabel::setBackgroundColor(const QColor& color) {
    background_ = color;
    update();
}

void LQLabel::setHighlighted(bool value) {
    if (std::exchange(highlighted_, value) != value)
        update();
}

void LQLabel::setHighlightedTextColor(const QColor& color) {
    highlightedColor_ = color;
    update();
}

void LQLabel::setHighlightedAttributedText(const LQAttributedString& text) {
    highlightedText_ = text;
    update();
}

void LQLabel::setContentEdgeInsets(const QMargins& margins) {
    insets_ = margins;
    updateGeometry();
}

void LQLabel::setElideMode(Qt::TextElideMode mode) {
    elideMode_ = mode;
    update();
}

LQAttributedString LQLabel::shownText() const {
    return highlighted_ && !highlightedText_.text.isEmpty() ? highlightedText_ : normalText_;
}

QColor LQLabel::shownColor() const {
    // The highlighted colour counts only without a highlighted text. With one, parts that have no
    // colour in their formats are drawn in the normal colour.
    const QColor& color = highlighted_ && highlightedText_.text.isEmpty() && highlightedColor_.isValid()
                              ? highlightedColor_
                              : normalColor_;
    return color.isValid() ? color : palette().color(QPalette::WindowText);
}

// Breaks the text into the lines that fit; the size is that of those lines.
QSizeF LQLabel::layOut(QTextLayout& layout, double width, double height) const {
    QTextOption option(alignment());
    // ManualWrap breaks at line separators alone, which is why callers put one in place of each
    // newline. That swaps one character for one, so the format ranges still point at the same
    // letters.
    option.setWrapMode(wordWrap() ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::ManualWrap);
    layout.setTextOption(option);
    layout.setCacheEnabled(true);
    double y = 0, widest = 0;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        line.setPosition({0, y});
        y += line.height();
        widest = std::max(widest, line.naturalTextWidth());
        // Asks whether another line as high as this one would still fit. Lines of 16 in a height
        // of 40 stop after the second, as 32 + 16 is more than 40, and the height returned is 32.
        // The test follows the placing, so the first line is laid out even where it is too high.
        if (y + line.height() > height)
            break;
    }
    layout.endLayout();
    return {widest, y};
}

QSize LQLabel::sizeHint() const {
    ensurePolished();
    // A wrapping label with a maximum width is measured at that width. Otherwise the width is as
    // good as unlimited and only newlines make new lines.
    const double width = wordWrap() && maximumWidth() < QWIDGETSIZE_MAX ? maximumWidth() : QWIDGETSIZE_MAX;
    QTextLayout layout(QString(normalText_.text).replace(u'\n', QChar::LineSeparator), font());
    layout.setFormats(normalText_.formats);
    const QSizeF size = layOut(layout, width, QWIDGETSIZE_MAX);
    // Rounded up, since a label narrower than its text by a fraction could lose the end of it.
    return QSize(int(std::ceil(size.width())), int(std::ceil(size.height()))).grownBy(insets_);
}

QSize LQLabel::minimumSizeHint() const {
    // A label gives way to its neighbours: it can always be cut.
    return {0, sizeHint().height()};
}

int LQLabel::heightForWidth(int width) const {
    QTextLayout layout(QString(normalText_.text).replace(u'\n', QChar::LineSeparator), font());
    layout.setFormats(normalText_.formats);
    return int(std::ceil(layOut(layout, width, QWIDGETSIZE_MAX).height())) + insets_.top() + insets_.bottom();
}

// Shaping text costs far more than drawing it, and a label that scrolls past is
// drawn again with every frame.
void LQLabel::layOutShown(const LQAttributedString& shown) {
    Look look{shown, font(), size(), alignment(), wordWrap(), elideMode_, devicePixelRatioF()};
    // The first call gets past this: the stored scale starts at 0, which no real pixel ratio
    // equals. Plain colour changes don't come into it, because the pen is set at drawing.
    if (look == drawn_.look)
        return;
    drawn_.look = std::move(look);
    QTextLayout& layout = drawn_.layout;
    const QString text = QString(shown.text).replace(u'\n', QChar::LineSeparator);
    layout.clearLayout();
    layout.setFont(font());
    layout.setText(text);
    layout.setFormats(shown.formats);
    QSizeF size = layOut(layout, width(), height());
    const QTextLine last = layout.lineAt(layout.lineCount() - 1);
    // Cut means that text is left over below the last line, or that this line is itself too wide.
    // The half pixel allows for rounding: in a width of 100, a line of 100.4 passes and one of
    // 100.6 doesn't.
    const bool cut =
        last.textStart() + last.textLength() < text.size() || last.naturalTextWidth() > width() + 0.5;
    if (cut && elideMode_ != Qt::ElideNone) {
        // What is left of the text from the last line on, shortened to that line.
        const QString rest = text.mid(last.textStart()).replace(QChar::LineSeparator, u' ');
        const QString elided = QFontMetricsF(font()).elidedText(rest, elideMode_, width());
        // The lines above the last keep their characters, so the second pass breaks them where the
        // first did.
        const QString whole = text.left(last.textStart()) + elided;
        layout.clearLayout();
        layout.setText(whole);
        size = layOut(layout, width(), height());
    }
    double top = 0;
    if (alignment() & Qt::AlignVCenter)
        top = (height() - size.height()) / 2;
    else if (alignment() & Qt::AlignBottom)
        top = height() - size.height();
    // Text on half pixels looks smeared.
    const double scale = devicePixelRatioF();
    // Rounds to whole device pixels: at scale 2 a top of 3.3 becomes 7 / 2 = 3.5. The x stays 0
    // because the text option already aligns the lines across the width.
    layout.setPosition({0, std::round(top * scale) / scale});
}

void LQLabel::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (background_.isValid())
        painter.fillRect(rect(), background_);
    const LQAttributedString shown = shownText();
    if (shown.text.isEmpty())
        return;
    layOutShown(shown);
    // The pen colours the letters whose formats bring no foreground of their own.
    painter.setPen(shownColor());
    drawn_.layout.draw(&painter, {});
}
