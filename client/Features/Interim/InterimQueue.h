#pragma once

#include <QVariantList>

// The songs that play, and which comes after which. A song stands in it once.
class InterimQueue {
public:
    enum Mode { RepeatAll, RepeatOne, Random };
    enum Place { Instead, Next, Tail }; // of all songs, after the current one, at the end

    // Songs as the gateway describes them.
    const QVariantList& songs() const { return m_songs; }
    qsizetype index() const { return m_index; } // -1: empty
    QVariantMap current() const { return m_songs.value(m_index).toMap(); }
    qsizetype indexOf(const QVariant& songId) const;

    // The current song stays the current one, unless the others take its place.
    void add(const QVariantList& songs, Place place);
    void clear() { add({}, Instead); }
    void moveTo(qsizetype index);
    // `steps` forth or back in the order of playing, which is a ring.
    void move(qsizetype steps);

    Mode mode() const { return m_mode; }
    void setMode(Mode mode);

private:
    void arrange(qsizetype upNext = 0);

    QVariantList m_songs;
    QList<qsizetype> m_order; // of playing, from the song that was current when it was made
    qsizetype m_index = -1;
    Mode m_mode = RepeatAll;
};
