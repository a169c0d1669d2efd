#pragma once

#include "Neighbours.h"

#include "tonvale/KWMediaPlayerProxy.h"

// Plays songs of the service one after the other, until the player core with
// its queues, modes and rights takes this place.
class InterimPlayer : public PlayerNeighbour {
public:
    InterimPlayer();
    ~InterimPlayer() override;

    void registerLQShell() override;
    void playWithSongIds(const QStringList& songIds, const QString& playlist) override;
    void playWithSongIds(const QStringList& songIds, const QString& playlist, qsizetype first);
    void playFiles(const QStringList& paths);
    void play() override;
    void pause() override;
    void playNext() override { playAt(m_index + 1); }
    void playPrevious() override { playAt(std::max<qsizetype>(m_index - 1, 0)); }
    void seek(double ratio) override;
    State playState() const override;
    QVariantMap currentSong() const override;
    double position() const override;
    double duration() const override;
    double volume() const override { return m_volume; }
    void setVolume(double volume) override;
    QString playlist() const { return m_playlist; }

private:
    struct Events;

    QString addressOf(qsizetype index) const;
    void playAt(qsizetype index);
    void handle(const tonvale::KWMsgObject& event);

    QString m_playlist;
    QVariantList m_songs; // as the gateway describes them
    qsizetype m_index = -1;
    int m_request = 0; // only the latest choice of songs counts
    double m_volume = 1;
    std::shared_ptr<Events> m_events;
    tonvale::KWMediaPlayerProxy m_player;
};
