#pragma once

#include "platform/SerialQueue.h"

#include <QHash>
#include <QObject>

#include <memory>

class LQPlayerStatistics;
class LQSongPlaylist;

// Another list is the active one; LQPlayModeChangedEventNotification with its mode follows.
inline const QString LQPlaylistActiveChangedNotification =
    QStringLiteral("LQPlaylistActiveChangedNotificaition");

// Owns every play list by its identifier and names the active one, which the
// player plays, the queue's panel shows and the next start restores. Main thread only.
class LQPlaylistManager : public QObject {
    Q_OBJECT
public:
    // Made on first use, with the active list of the last run, and gone with the
    // application object.
    static LQPlaylistManager& sharedInstance();

    // The shared instance from now on.
    explicit LQPlaylistManager(QObject* parent = nullptr);
    ~LQPlaylistManager() override;

    // Never null: "mainlist" unless another one was made active.
    std::shared_ptr<LQSongPlaylist> activeList();

    // Made anew, as a plain list of songs, if there is none; null for no identifier.
    std::shared_ptr<LQSongPlaylist> listById(const QString& identifier);

    // In place of the list that has its identifier.
    void activePlaylist(const std::shared_ptr<LQSongPlaylist>& list);
    void activePlaylistByIdentifier(const QString& identifier);

    void openOfflineMode(bool offline);

    // Of the active list; each list has its own.
    std::shared_ptr<LQPlayerStatistics> activeStatisicsUtil();
    void registerStatisicsObject(std::shared_ptr<LQPlayerStatistics> statistics, const QString& playlistId);

private:
    void activate(const std::shared_ptr<LQSongPlaylist>& list);
    void rememberSongsOfPages();
    void save();

    QHash<QString, std::shared_ptr<LQSongPlaylist>> playlists_;
    QHash<QString, std::shared_ptr<LQPlayerStatistics>> statistics_;
    std::weak_ptr<LQSongPlaylist> activePlaylist_;
    bool isSaving_ = false;
    bool hasChangedSince_ = false;
    platform::SerialQueue saves_{QStringLiteral("play queue")}; // last: ends before the rest goes
};
