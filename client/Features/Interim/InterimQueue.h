#pragma once

#include "Song/LQSong.h"

// The songs that play, and which comes after which. A song stands in it once.
class InterimQueue {
public:
    enum Mode { RepeatAll, RepeatOne, Random };
    enum Place { Instead, Next, Tail }; // of all songs, after the current one, at the end

    const LQSongs& songs() const { return songs_; }
    qsizetype index() const { return index_; } // -1: empty
    std::shared_ptr<LQSong> current() const { return songs_.value(index_); }
    qsizetype indexOf(qint64 songId) const;

    // The current song stays the current one, unless the others take its place.
    void add(const LQSongs& songs, Place place);
    void clear() { add({}, Instead); }
    void moveTo(qsizetype index);
    // `steps` forth or back in the order of playing, which is a ring.
    void move(qsizetype steps);

    Mode mode() const { return mode_; }
    void setMode(Mode mode);

private:
    void arrange(qsizetype upNext = 0);

    LQSongs songs_;
    QList<qsizetype> order_; // of playing, from the song that was current when it was made
    qsizetype index_ = -1;
    Mode mode_ = RepeatAll;
};
