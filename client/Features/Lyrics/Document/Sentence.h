#pragma once

#include <QList>
#include <QString>

#include <functional>

// How wide a text is drawn, in the caller's units.
using LyricMeasureText = std::function<qint64(const QString& text)>;

// A piece of a line and how long it is sung.
struct TrcTimeRegion {
    qint64 charsCount = 0; // UTF-16 units; may be 0
    qint64 duration = 1;   // ms
    qint64 textWidth = 0;  // 0: not measured

    friend bool operator==(const TrcTimeRegion&, const TrcTimeRegion&) = default;
};

// A timed line of a lyric, and a row on the screen as well.
struct Sentence {
    static constexpr qint64 defaultLastDuration = 5000;

    qint64 timeStamp = 0; // ms of the song; may be negative
    qint64 duration = 0;  // ms; 0 until setDuration()
    QString text = {};    // with a translation: both, with a line feed between them

    // Sung word by word. Regions cover the text from its start without gaps; a
    // line without any is timed as a whole all the same.
    bool isWordTimed = false;
    QList<TrcTimeRegion> regions = {};

    // Of translated lyrics: the lines as the file has them, with their marks.
    QString originalText = {};

    // What a row shows; set by the layout.
    QString transOriginLrcText = {}; // the song's own language, where the text has both
    QString transLrcText = {};
    qsizetype unFormattedRow = 0; // the sentence it was made from
    qint64 textWidth = 0;         // 0: not measured

    // Without what is translated.
    const QString& shownText() const { return transOriginLrcText.isEmpty() ? text : transOriginLrcText; }
    // Of the words alone, without the silence after them.
    qint64 sungDuration() const;

    // At least 1 ms. Pieces that would still be sung after the end become one
    // that takes the time that is left.
    void setDuration(qint64 ms);

    // The regions of a part of the text, cut to it.
    struct Part {
        QList<TrcTimeRegion> regions;
        // The part begins with the space that ends a word before it. That has no
        // region; the row leaves it out.
        bool startsWithSpace = false;
    };
    Part partOfRegions(qsizetype start, qsizetype length) const;

    void measureRegions(const LyricMeasureText& measure);
    // How much of textWidth has been sung so long after the start.
    qint64 sungWidth(qint64 elapsed) const;

    QString description() const; // as a line of a file
    QString markedText() const;  // with its regions, as a file has them
};
