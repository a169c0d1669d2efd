#pragma once

#include "Lyric.h"

// A lyric as rows on a screen: one for each line with words, one for a pause
// between them that the file marks with empty lines. No row for a plain text.
struct FormattedLyric {
    QList<Sentence> rows = {};

    // With a measure, the regions of the rows know their widths.
    static FormattedLyric format(const Lyric& lyric, const LyricMeasureText& measure = {});

    // The row whose turn it is; -1 before the first.
    qsizetype highlightRow(qint64 ms) const;
    // Null for an index without a row.
    const Sentence* sentence(qsizetype index) const;
};
