#pragma once

#include "FavoriteSongs.h"

#include <QHash>
#include <QList>
#include <QObject>
#include <QVariantList>

#include <functional>
#include <optional>

// The favourite songs are others than before, or another user's. Sent by the
// service, after its own list has changed; isFavorite() tells the new state.
// After favouring: "id" (the song, -1 for several at once) and "favorite".
// After a change of the user: no information.
inline const QString LQFavoriteSongDidChangeNotification =
    QStringLiteral("LQFavoriteSongDidChangeNotification");
// Songs were added to the list "collectId".
inline const QString LQCollectSongsDidChangeNotification =
    QStringLiteral("LQCollectSongsDidChangeNotification");

// A song list or an album has changed, or is a favourite or no longer: "id", "type"
// ("collect" or "album"), "action", "title", "logo", "favorite".
inline const QString LQUserCollectDidChangeNotification =
    QStringLiteral("LQUserCollectDidChangeNotification");
inline const QString LQFavoriteAlbumDidChangeNotification =
    QStringLiteral("LQFavoriteAlbumDidChangeNotification");

// Song lists and favourite songs of the signed-in user. Main thread only;
// completions may be missing and run from the event loop.
class LQSongCollectService : public QObject {
    Q_OBJECT
public:
    using Completion = std::function<void(bool succeeded)>;
    using SongIds = std::function<void(const QList<qint64>& songIds)>;
    // As the service tells them: "listId", "collectName", "collectLogo", ...
    using Lists = std::function<void(bool succeeded, const QVariantList& lists)>;

    static LQSongCollectService& globalService();

    // Signs in first when nobody is; false when that is cancelled. Tells the
    // listener what came of a single song, unless it is to be quiet.
    void setFavorite(bool favorite, const QList<qint64>& songIds, bool quiet = false,
                     Completion completion = {});

    // To the opposite of isFavorite(). A burst of clicks on one song is one;
    // `willChange` is told what holds when it has ended.
    void toggleFavorite(qint64 songId, bool quiet, std::function<void(bool isFavorite)> willChange = {});

    // As far as known here, without asking the service.
    bool isFavorite(qint64 songId) const;
    // These ask the service for news first. Signed out there are no favourites.
    void getFavoriteForSong(qint64 songId, std::function<void(bool favorite)> completion);
    // The favourites among these songs in their order, or all, the latest first.
    void fetchFavoriteSongIds(const std::optional<QList<qint64>>& songIds, SongIds completion);

    // Signed out, these do nothing and never call back.
    virtual void queryMySongCollect(Lists completion);
    virtual void queryMyFavSongCollect(Lists completion);
    // Up to 1000 songs.
    void querySongIds(const QString& collectId,
                      std::function<void(bool succeeded, const QStringList& songIds)> completion);
    void createCollect(const QString& title, Completion completion);
    virtual void deleteCollect(const QString& collectId, Completion completion);
    virtual void unFavoriteCollect(const QString& collectId, Completion completion);
    void addSongs(const QStringList& songIds, const QString& collectId, Completion completion);

    static void registerLQShell(); // its commands, of pages too

protected:
    LQSongCollectService() = default;

private:
    // Answered out of their order, two changes of one song would leave the earlier one: the
    // later one is sent when the earlier has been answered.
    struct FavoriteChange {
        QList<qint64> songIds;
        std::function<void()> send; // none: it is on its way
    };

    void userDidChange();
    void sendFavoriteChanges();

    FavoriteSongs favorites_;
    std::vector<std::shared_ptr<FavoriteChange>> favoriteChanges_; // without an answer yet, oldest first
    QHash<qint64, int> toggles_; // how often each song was clicked
};
