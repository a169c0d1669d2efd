/*
 * Keeps the timing of one lyric line consistent and works out how far into it the singing is.
 * Regions carry no position of their own: the code that needs one adds up charsCount from the
 * start of the text, so their order and counts must match the text. measureRegions() fills in the
 * widths that sungWidth() adds up for a word-timed line; a line without regions is shared out
 * evenly over textWidth and duration.
 */
#include "Sentence.h"

using namespace Qt::StringLiterals;

// May be less than duration: setDuration() cuts regions that run over, but doesn't stretch those
// that end early.
qint64 Sentence::sungDuration() const {
    if (regions.isEmpty())
        return duration;
    qint64 sum = 0;
    for (const TrcTimeRegion& region : regions)
        sum += region.duration;
    return sum;
}

void Sentence::setDuration(qint64 ms) {
    duration = std::max<qint64>(ms, 1);
    // With regions of 300, 400 and 500 ms and a line of 600 ms, the first fits and leaves 300; the
    // other two become one region of 300 ms with both their characters and widths.
    qint64 left = duration;
    for (qsizetype i = 0; i < regions.size(); left -= regions[i++].duration) {
        if (regions[i].duration <= left)
            continue;
        // Nothing may be left when earlier regions fill the line exactly; the merged one still
        // gets 1 ms.
        TrcTimeRegion rest{.duration = std::max<qint64>(left, 1)};
        for (qsizetype k = i; k < regions.size(); ++k) {
            rest.charsCount += regions[k].charsCount;
            rest.textWidth += regions[k].textWidth;
        }
        regions.resize(i);
        regions.append(rest);
        return;
    }
}

Sentence::Part Sentence::partOfRegions(qsizetype start, qsizetype length) const {
    Part part;
    const qsizetype end = start + length;
    qsizetype first = 0; // of the region's units
    for (const TrcTimeRegion& region : regions) {
        const qsizetype next = first + region.charsCount;
        const qsizetype from = std::max(first, start);
        const qsizetype to = std::min(next, end);
        // The end of a part may be the end of the text, where there is no character to look at.
        const auto isSpace = [this](qsizetype at) { return at < text.size() && text[at] == u' '; };
        // An empty region overlaps nothing, so the test below would drop it. One that lies on the
        // border of two parts goes to the later one.
        if (region.charsCount == 0) {
            if (first >= start && first < end)
                part.regions.append(region);
        } else if (from < to) {
            // The time is shared by characters: 1 of 4 units of an 800 ms region gets 200 ms.
            TrcTimeRegion piece{.charsCount = to - from,
                                .duration = region.duration * (to - from) / region.charsCount};
            // A space at the edge of a row is neither seen nor sung.
            if (first > start && next == end + 1 && isSpace(end))
                piece.duration = region.duration;
            if (first <= start && end > next && to - from == 1 && isSpace(start))
                part.startsWithSpace = true;
            else
                part.regions.append(piece);
        }
        first = next;
    }
    return part;
}

void Sentence::measureRegions(const LyricMeasureText& measure) {
    qsizetype first = 0;
    for (TrcTimeRegion& region : regions) {
        region.textWidth = measure(text.mid(first, region.charsCount));
        first += region.charsCount;
    }
}

namespace {

// Multiplies as double, then cuts the fraction off: 250 of 1000 ms of a width of 90 is 22.
qint64 share(qint64 width, qint64 elapsed, qint64 duration) {
    return duration > 0 ? qint64(double(width) * double(elapsed) / double(duration)) : 0;
}

} // namespace

qint64 Sentence::sungWidth(qint64 elapsed) const {
    if (text.isEmpty())
        return 0;
    if (regions.isEmpty())
        return share(textWidth, elapsed, duration);
    qint64 width = 0;
    for (const TrcTimeRegion& region : regions) {
        // A region without duration is passed at once with its full width. With 200 ms for 40 and
        // 300 ms for 60, 350 ms gives 40 + 30 = 70.
        if (region.duration > 0 && elapsed <= region.duration)
            return width + share(region.textWidth, elapsed, region.duration);
        width += region.textWidth;
        elapsed -= region.duration;
    }
    return width;
}

QString Sentence::description() const {
    // The sign is written apart, so that the divisions and the padding see a positive number:
    // -1500 becomes [-00:01.500]. The text is filled in last, so a % in it isn't taken for a
    // placeholder.
    const qint64 ms = qAbs(timeStamp);
    return u"[%1%2:%3.%4]%5\n"_s.arg(timeStamp < 0 ? u"-"_s : QString())
        .arg(ms / 60000, 2, 10, QChar(u'0'))
        .arg(ms / 1000 % 60, 2, 10, QChar(u'0'))
        .arg(ms % 1000, 3, 10, QChar(u'0'))
        .arg(text);
}

QString Sentence::markedText() const {
    if (regions.isEmpty())
        return text;
    QString marked;
    qsizetype first = 0;
    for (const TrcTimeRegion& region : regions) {
        marked += u"<%1>"_s.arg(region.duration) + text.mid(first, region.charsCount);
        first += region.charsCount;
    }
    return marked;
}
