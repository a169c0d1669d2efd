#pragma once

#include "Sentence.h"

#include <memory>
#include <optional>

// What a lyric file is. The numbers are the service's.
enum LyricType : qint64 {
    LyricTypeNone = 0, // asks to find out from the file
    LyricTypeTxt = 1,  // plain text without times
    LyricTypeLrc = 2,  // timed by the line
    LyricTypeTrc = 3,  // timed by the word
    LyricTypeXTransLrc = 4,
    LyricTypeXTrc = 7, // both with translations
};

// Of numbers from outside; none for one that stands for no type.
std::optional<LyricType> lyricTypeFrom(qint64 number);
bool isWordTimed(LyricType type);
bool isTranslated(LyricType type);

// What the file says about itself.
struct LyricInfo {
    QString title = {};
    QString artist = {};
    QString arranger = {};
    QString lyricer = {};
    QString composer = {};
    QString album = {};
    QString author = {};       // of the file, not of the song
    qint64 originalOffset = 0; // ms; kept, not applied
    qint64 currentOffset = 0;  // as the listener has moved it
    qint64 totalTime = 0;      // ms; 0: not said

    // Both answer how far the lyric moves by it.
    qint64 adjustOffset(qint64 offset);
    qint64 resetOffset();
    bool saveOffset(); // false: nothing had changed

    QString description() const; // as a file begins

    // By title, artist, album, author, offset and length. A missing text equals none.
    friend bool operator==(const LyricInfo& a, const LyricInfo& b);
};

// A parsed file. Not changed once it has been read, so that all views share it.
struct Lyric {
    LyricType lrcType = LyricTypeTxt;
    LyricInfo info = {};
    QList<Sentence> sentences = {}; // by their time
    QString allText = {};           // the whole file

    // Without one in the file, five seconds after the last sentence's start.
    qint64 totalTime() const;
    // Written back as a file timed by the line.
    QString description() const;

    friend bool operator==(const Lyric& a, const Lyric& b) {
        return a.info == b.info && a.sentences.size() == b.sentences.size();
    }
};

using LyricPtr = std::shared_ptr<const Lyric>;
