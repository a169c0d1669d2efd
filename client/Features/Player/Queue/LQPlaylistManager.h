#pragma once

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
    static LQPlaylistManager& sharedInstance();

    // The list "mainlist" unless another one was made active.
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
};
