/*
 * Turns a parsed lyric into the rows of a screen and finds the row for a time of the song. One
 * pass over the sentences copies those with words, splits off translations and gathers the silence
 * around empty ones into a blank row. The search for a row is binary, so it needs the rows in the
 * order of their times, which they take over from the sorted sentences.
 */
#include "FormattedLyric.h"

#include <algorithm>

namespace {

// The lyric's own language and the translation stand one below the other.
void splitTranslation(Sentence& row) {
    const qsizetype lineFeed = row.text.indexOf(u'\n');
    if (lineFeed < 0)
        return;
    row.transOriginLrcText = row.text.left(lineFeed);
    row.transLrcText = row.text.mid(lineFeed + 1);
}

Sentence rowOf(const Sentence& sentence, LyricType type) {
    Sentence row = sentence;
    if (isTranslated(type))
        splitTranslation(row);
    if (row.regions.isEmpty())
        return row;
    // The regions time the sung words alone, so the text is cut to its first line before they are
    // matched to it. The translation stays in transLrcText.
    if (isTranslated(type))
        row.text = row.text.section(u'\n', 0, 0);
    const Sentence::Part part = sentence.partOfRegions(0, row.text.size());
    row.regions = part.regions;
    if (part.startsWithSpace)
        row.text.remove(0, 1);
    row.transOriginLrcText.clear();
    return row;
}

} // namespace

FormattedLyric FormattedLyric::format(const Lyric& lyric, const LyricMeasureText& measure) {
    FormattedLyric formatted;
    const QList<Sentence>& sentences = lyric.sentences;
    qint64 pauseStart = 0;
    qint64 pause = 0;
    for (qsizetype i = 0; i < sentences.size(); ++i) {
        const Sentence& sentence = sentences[i];
        const bool isLast = i + 1 == sentences.size();
        const bool isEmpty = sentence.text.isEmpty();
        // An empty sentence still gets a row when it is the last one, or when the type is
        // LyricTypeXTransLrc, which has no blank rows for pauses.
        if (!isEmpty || isLast || lyric.lrcType == LyricTypeXTransLrc) {
            formatted.rows.append(rowOf(sentence, lyric.lrcType));
            // Dropped and added rows shift the numbers, so the row remembers its sentence. With
            // words, two empty lines and words again, row 2 is sentence 3.
            formatted.rows.last().unFormattedRow = i;
        }
        if (isLast || lyric.lrcType == LyricTypeXTransLrc)
            continue;

        // A pause begins where the last words end, but without an empty line it is none.
        const Sentence& next = sentences[i + 1];
        const qint64 silenceStart = sentence.timeStamp + (isEmpty ? 0 : sentence.sungDuration());
        const qint64 silence = isEmpty ? sentence.duration : next.timeStamp - silenceStart;
        // Words at 10000 sung for 3000, an empty line at 15000 and words at 20000: the pause
        // starts at 13000 with 2000 ms, then grows by 5000 to 7000.
        if (silence > 0) {
            if (pause == 0)
                pauseStart = silenceStart;
            pause += silence;
        }
        if (next.text.isEmpty())
            continue;
        // Silence that starts at 0 makes no row. Between two lines with words the sum is just
        // dropped below.
        if (isEmpty && pauseStart > 0 && pause > 0) {
            Sentence blank{.timeStamp = pauseStart, .isWordTimed = sentence.isWordTimed};
            blank.setDuration(pause);
            formatted.rows.append(blank);
        }
        pause = 0;
    }
    if (measure)
        for (Sentence& row : formatted.rows)
            row.measureRegions(measure);
    return formatted;
}

qsizetype FormattedLyric::highlightRow(qint64 ms) const {
    const auto next = std::lower_bound(rows.begin(), rows.end(), ms,
                                       [](const Sentence& row, qint64 time) { return row.timeStamp < time; });
    // lower_bound finds the first row that isn't earlier, so unless it starts right now the one
    // before it is meant. With rows at 1000 and 3000, 2000 gives 0, 3000 gives 1 and 500 gives -1.
    const bool startsNow = next != rows.end() && next->timeStamp == ms;
    return std::distance(rows.begin(), next) - (startsNow ? 0 : 1);
}

const Sentence* FormattedLyric::sentence(qsizetype index) const {
    return index >= 0 && index < rows.size() ? &rows[index] : nullptr;
}
