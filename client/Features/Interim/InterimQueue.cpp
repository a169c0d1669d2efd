#include "InterimQueue.h"

#include <QRandomGenerator>

#include <numeric>

namespace {

qint64 songId(const std::shared_ptr<LQSong>& song) {
    return song->songId;
}

} // namespace

qsizetype InterimQueue::indexOf(qint64 id) const {
    const auto found = std::ranges::find(m_songs, id, songId);
    return found == m_songs.end() ? -1 : found - m_songs.begin();
}

void InterimQueue::add(const LQSongs& songs, Place place) {
    if (place == Instead || m_songs.isEmpty()) {
        m_songs = songs;
        m_index = songs.isEmpty() ? -1 : 0;
        return arrange();
    }
    const qint64 current = songId(m_songs[m_index]);
    LQSongs added = songs;
    added.removeIf([&](const auto& song) { return songId(song) == current; });
    m_songs.removeIf(
        [&](const auto& song) { return std::ranges::find(added, songId(song), songId) != added.end(); });
    m_index = indexOf(current);
    const qsizetype at = place == Next ? m_index + 1 : m_songs.size();
    m_songs = m_songs.first(at) + added + m_songs.sliced(at);
    arrange(place == Next ? added.size() : 0);
}

void InterimQueue::moveTo(qsizetype index) {
    if (index >= 0 && index < m_songs.size())
        m_index = index;
}

void InterimQueue::move(qsizetype steps) {
    const qsizetype count = m_order.size();
    if (count > 0)
        m_index = m_order[(m_order.indexOf(m_index) + steps % count + count) % count];
}

void InterimQueue::setMode(Mode mode) {
    m_mode = mode;
    arrange();
}

// Songs that were put next stay next, however the rest is mixed.
void InterimQueue::arrange(qsizetype upNext) {
    m_order.resize(m_songs.size());
    if (m_order.isEmpty())
        return;
    std::iota(m_order.begin(), m_order.end(), 0);
    std::rotate(m_order.begin(), m_order.begin() + m_index, m_order.end());
    if (m_mode == Random)
        std::shuffle(m_order.begin() + 1 + upNext, m_order.end(), *QRandomGenerator::global());
}
