/*
 * Draws a lyric line with its translation, the sung part in another colour. Setters that change
 * measures go through layOut(), which lays out the blocks, then works out the sung region from
 * their sizes and asks for a repaint; colours just repaint. setPercent() moves the sung region
 * without a new layout. Painting splits the widget by that region, so sung_ has to match the
 * layout and percent_. In one line the text is placed when it is drawn, otherwise each wrapped
 * line already has its place in the layout.
 */
#include "LQLyricItemView.h"

#include "LyricFont.h"

#include <QGraphicsDropShadowEffect>
#include <QPaintEvent>
#include <QPainter>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr double translationGap = 2;
constexpr int smallestTranslation = 10; // pixels; below that nobody reads it

} // namespace

// A negative width means one line without wrapping, with its place left to placeOf(). The
// alignment is the share of the spare width that goes to the left: 0, 0.5 or 1.
void LQLyricItemView::Block::layOut(const QFont& font, double width, double alignment) {
    layout.setFont(font);
    layout.setCacheEnabled(true);
    QTextOption option;
    option.setWrapMode(width < 0 ? QTextOption::NoWrap : QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    size = {0, 0};
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLeadingIncluded(true);
        line.setLineWidth(width < 0 ? 1e6 : width);
        // A line of 200 in a width of 300 starts at 50 when centred. One that is wider than its
        // room starts at 0, not before it.
        const double left = width < 0 ? 0 : std::max(0.0, (width - line.naturalTextWidth()) * alignment);
        line.setPosition({left, size.height()});
        size = {std::max(size.width(), line.naturalTextWidth()), size.height() + line.height()};
    }
    layout.endLayout();
    // Rounded up at the end, so that the lines themselves keep their exact places.
    size = {std::ceil(size.width()), std::ceil(size.height())};
}

LQLyricItemView::LQLyricItemView(QWidget* parent)
    : LQView(parent), font_(LyricFont::named(u"PingVaroSC-Regular"_s, 16)), textColor_(0x999999),
      highlightColor_(255, 128, 0) {
    layOut();
}

bool LQLyricItemView::setBlockText(Block& block, const QString& text) {
    // Without this check each tick would lay everything out again.
    if (block.text == text) // comes at each tick
        return false;
    block.text = text;
    // QTextLayout breaks a line at a LineSeparator, not at a line feed. One character replaces
    // one, so positions in the layout are those in the text.
    block.layout.setText(QString(text).replace(u'\n', QChar::LineSeparator));
    layOut();
    return true;
}

void LQLyricItemView::setText(const QString& text) {
    if (setBlockText(text_, text))
        setAccessibleName(text);
}

void LQLyricItemView::setTransText(const QString& text) {
    setBlockText(transText_, text);
}

void LQLyricItemView::setOpenedTranslate(bool opened) {
    openedTranslate_ = opened;
    layOut();
}

void LQLyricItemView::setTextColor(const QColor& color) {
    textColor_ = color;
    update();
}

void LQLyricItemView::setHighlightColor(const QColor& color) {
    highlightColor_ = color;
    update();
}

void LQLyricItemView::setOutlineColor(const QColor& color) {
    outlineColor_ = color;
    update();
}

void LQLyricItemView::setTextFont(const QFont& font) {
    font_ = font;
    layOut();
}

void LQLyricItemView::setHighlightFont(const std::optional<QFont>& font) {
    highlightFont_ = font;
    layOut();
}

void LQLyricItemView::setOpenTextLayerShadow(bool opened) {
    // The widget owns its effect: setting another one, or null, deletes the one before.
    if (!opened)
        return setGraphicsEffect(nullptr);
    auto* const shadow = new QGraphicsDropShadowEffect(this);
    shadow->setColor(0xCCCCCC);
    shadow->setBlurRadius(1.5);
    shadow->setOffset(0);
    setGraphicsEffect(shadow);
}

void LQLyricItemView::setTextAlignment(uint alignment) {
    alignment_ = alignment;
    layOut();
}

void LQLyricItemView::setInOneLine(bool oneLine) {
    inOneLine_ = oneLine;
    layOut();
}

void LQLyricItemView::setPercent(const LyricPercent& percent) {
    // Taken before percent_ is overwritten; compared below to see whether the middle was passed.
    const bool wasSecondHalf = percent_.play >= 0.5;
    percent_ = {std::clamp(percent.play, 0.0, 1.0), std::clamp(percent.tint, 0.0, 1.0)};
    // sungRegion() reads percent_, so this has to follow the assignment above.
    const QRegion before = std::exchange(sung_, sungRegion());
    // A text wider than the widget jumps from its beginning to its end at the middle, so
    // everything has to be drawn again and not just the difference.
    if (wasSecondHalf != (percent_.play >= 0.5) &&
        std::max(text_.size.width(), transText_.size.width()) > width())
        update();
    else if (sung_ != before)
        update(sung_.xored(before)); // most ticks move it by a pixel or two
}

bool LQLyricItemView::showsTranslation() const {
    return openedTranslate_ && !transText_.layout.text().isEmpty();
}

double LQLyricItemView::alignmentFactor() const {
    return alignment_ == LyricAlignLeft ? 0 : alignment_ == LyricAlignRight ? 1 : 0.5;
}

void LQLyricItemView::layOut() {
    const double width = inOneLine_ ? -1 : this->width();
    text_.layOut(font_, width, alignmentFactor());
    if (highlightFont_) {
        // Taken from the layout and not from the block's text, as the line feeds are already
        // replaced there.
        highlightText_.layout.setText(text_.layout.text());
        highlightText_.layOut(*highlightFont_, width, alignmentFactor());
    }
    transText_.layOut(font_, width, alignmentFactor());
    // Where the height is given, the translation takes what the line leaves.
    const double room = height() - text_.size.height() - translationGap;
    // With a height of 50 and a line of 24, 24 are left; a translation 32 high at 16 pixels is
    // laid out again at 12. This needs a font with a pixel size: QFont gives -1 for one set in
    // points.
    if (inOneLine_ && showsTranslation() && transText_.size.height() > room) {
        QFont smaller = font_;
        smaller.setPixelSize(
            std::max(smallestTranslation, int(font_.pixelSize() * room / transText_.size.height())));
        transText_.layOut(smaller, width, alignmentFactor());
    }
    // Comes last, as the region depends on the sizes and the top, which the translation's height
    // changes too.
    sung_ = sungRegion();
    update();
}

// Centres line, gap and translation as one: 24 + 2 + 20 in a height of 60 start at 7. Negative
// when they are higher than the widget, which then cuts off both ends.
double LQLyricItemView::textTop() const {
    const double below = showsTranslation() ? translationGap + transText_.size.height() : 0;
    return std::floor((height() - text_.size.height() - below) / 2);
}

QPointF LQLyricItemView::placeOf(const Block& block, double top) const {
    if (!inOneLine_)
        return {0, top};
    const double spare = width() - block.size.width();
    // A text of 300 in a width of 200 is drawn at 0 in the first half of its time and at -100
    // after it, which shows its end.
    if (spare < 0)
        return {percent_.play < 0.5 ? 0 : spare, top};
    return {std::floor(spare * alignmentFactor()), top};
}

QRegion LQLyricItemView::sungRegion() const {
    const QPointF place = placeOf(text_, textTop());
    // Rounds the edges and not the sizes, so neighbouring parts meet without a gap. QRect's second
    // corner is inside it, hence the - 1.
    const auto part = [place](double left, double top, double width, double height) {
        const QRectF rect(place.x() + left, place.y() + top, width, height);
        return QRect(QPoint(qRound(rect.left()), qRound(rect.top())),
                     QPoint(qRound(rect.right()) - 1, qRound(rect.bottom()) - 1));
    };
    // In one line the tint is a share of the width; below, it is a share of the characters.
    if (inOneLine_)
        return part(0, 0, text_.size.width() * percent_.tint, text_.size.height());

    QRegion region;
    // With 20 characters in two lines of 10 and a tint of 0.6, 12 are sung: the first line is
    // full, the second gets 0.2 of its width.
    const double sung = double(text().size()) * percent_.tint;
    for (int i = 0; i < text_.layout.lineCount() && percent_.tint > 0; ++i) {
        const QTextLine line = text_.layout.lineAt(i);
        const double share = line.textLength() > 0 ? (sung - line.textStart()) / line.textLength() : 0;
        if (share <= 0)
            break;
        region += part(0, line.y(), share >= 1 ? width() : line.x() + share * line.naturalTextWidth(),
                       line.height());
    }
    return region;
}

void LQLyricItemView::paintEvent(QPaintEvent* event) {
    LQView::paintEvent(event);
    QPainter painter(this);
    const double top = textTop();
    const auto draw = [&](const Block& block, double blockTop, const QColor& color, const QRegion& region) {
        if (region.isEmpty())
            return;
        // Cuts through letters where the sung region ends, so a single letter can show both
        // colours.
        painter.setClipRegion(region);
        const QPointF place = placeOf(block, blockTop);
        if (outlineColor_.isValid()) {
            painter.setPen(outlineColor_);
            // The outline is the text itself, drawn four times a pixel aside, with the real one on
            // top.
            for (const QPointF& aside : {QPointF(-1, 0), QPointF(1, 0), QPointF(0, -1), QPointF(0, 1)})
                block.layout.draw(&painter, place + aside);
        }
        painter.setPen(ink(color));
        block.layout.draw(&painter, place);
    };
    // Just what has to be repainted, split in two parts that don't overlap.
    const QRegion whole = event->region();
    draw(text_, top, textColor_, whole - sung_);
    draw(highlightFont_ ? highlightText_ : text_, top, highlightColor_, whole & sung_);
    // Drawn in the plain colour throughout; the sung region covers the song's own line alone.
    if (showsTranslation())
        draw(transText_, top + text_.size.height() + translationGap, textColor_, whole);
}

void LQLyricItemView::resizeEvent(QResizeEvent* event) {
    LQView::resizeEvent(event);
    layOut();
}

int LQLyricItemView::heightForPreferredWidth(int width, double topBottomPadding, const QString& text,
                                             const QString& transText, const QFont& font) {
    // Uses the same layout and gap as the widget, so the height fits what it will draw when it
    // wraps. Alignment moves lines sideways and can be 0 here.
    const auto heightOf = [&](const QString& part) {
        Block block;
        block.layout.setText(QString(part).replace(u'\n', QChar::LineSeparator));
        block.layOut(font, width, 0);
        return block.size.height();
    };
    const double translation = transText.isEmpty() ? 0 : translationGap + heightOf(transText);
    // With a padding of 5, a text of 24 and a translation of 20: 10 + 24 + 22 = 56.
    return int(std::ceil(2 * topBottomPadding + heightOf(text) + translation));
}
