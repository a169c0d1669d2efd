/*
 * Answers what a lyric type implies, looks after the listener's offset and writes a lyric back as
 * text. The two offsets work as a pair: adjusting moves the current one, resetting takes it back
 * to the original, and saving makes it the original.
 */
#include "Lyric.h"

using namespace Qt::StringLiterals;

// No default below: the compiler then names what a new type still lacks.
std::optional<LyricType> lyricTypeFrom(qint64 number) {
    // The enum has a fixed underlying type, so any number may be cast to it; an unknown one
    // matches no case and falls through to the empty result.
    switch (const auto type = LyricType(number)) {
    case LyricTypeNone:
    case LyricTypeTxt:
    case LyricTypeLrc:
    case LyricTypeTrc:
    case LyricTypeXTransLrc:
    case LyricTypeXTrc:
        return type;
    }
    return {};
}

bool isWordTimed(LyricType type) {
    switch (type) {
    case LyricTypeTrc:
    case LyricTypeXTrc:
        return true;
    case LyricTypeNone:
    case LyricTypeTxt:
    case LyricTypeLrc:
    case LyricTypeXTransLrc:
        break;
    }
    return false;
}

bool isTranslated(LyricType type) {
    switch (type) {
    case LyricTypeXTransLrc:
    case LyricTypeXTrc:
        return true;
    case LyricTypeNone:
    case LyricTypeTxt:
    case LyricTypeLrc:
    case LyricTypeTrc:
        break;
    }
    return false;
}

qint64 LyricInfo::adjustOffset(qint64 offset) {
    currentOffset = offset;
    // Measured from the original offset, not from the last adjustment: with 200 stored, 500
    // answers 300 and then 700 answers 500.
    return currentOffset - originalOffset;
}

qint64 LyricInfo::resetOffset() {
    // exchange hands back the offset that is being given up: 200 stored and 500 current answer
    // -300.
    return originalOffset - std::exchange(currentOffset, originalOffset);
}

bool LyricInfo::saveOffset() {
    // Compares the old original with the current offset. Afterwards both are equal, so saving
    // again answers false.
    return std::exchange(originalOffset, currentOffset) != currentOffset;
}

QString LyricInfo::description() const {
    QString text;
    const auto add = [&text](const char* key, const QString& value) {
        if (!value.isEmpty())
            text += u"[%1:%2]\n"_s.arg(QLatin1StringView(key), value);
    };
    const auto addNumber = [&add](const char* key, qint64 value) {
        if (value != 0)
            add(key, QString::number(value));
    };
    add("ti", title);
    add("ar", artist);
    add("al", album);
    add("by", author);
    // The listener's offset gets into the text once saveOffset has made it the original.
    addNumber("offset", originalOffset);
    addNumber("total", totalTime);
    return text;
}

bool operator==(const LyricInfo& a, const LyricInfo& b) {
    const auto isSame = [&](QString LyricInfo::*text) {
        // Null and empty differ here: two empty texts are equal, two null ones aren't. So two
        // fresh infos are unequal, though each equals itself by its address.
        return !(a.*text).isNull() && !(b.*text).isNull() && a.*text == b.*text;
    };
    return &a == &b ||
           (isSame(&LyricInfo::title) && isSame(&LyricInfo::artist) && isSame(&LyricInfo::album) &&
            isSame(&LyricInfo::author) && a.originalOffset == b.originalOffset && a.totalTime == b.totalTime);
}

qint64 Lyric::totalTime() const {
    // Without sentences there is nothing to estimate from, so the answer may be 0.
    if (info.totalTime != 0 || sentences.isEmpty())
        return info.totalTime;
    return sentences.last().timeStamp + Sentence::defaultLastDuration;
}

QString Lyric::description() const {
    QString text = info.description();
    for (const Sentence& sentence : sentences)
        text += sentence.description();
    return text;
}
