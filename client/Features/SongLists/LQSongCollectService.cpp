/*
 * Changes and queries the signed-in user's favourite songs and song lists through the gateway, and
 * announces changes by notifications. A favourite change is queued, waits for earlier changes of
 * the same songs, syncs the known favourites, and only then calls the service; its end lets the
 * next ones go. The known favourites live in favorites_, which is updated before observers are
 * told. Queries remember who asked and report failure if another user has signed in by the time
 * the answer comes.
 */
#include "LQSongCollectService.h"

#include "Account/LQAccount.h"
#include "Gateway/LQHTTPManager.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/NotificationCenter.h"

#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int favoriteSongs = 1; // "type" of what is a favourite
constexpr int favoriteLists = 5;
constexpr int burst = 100; // ms; clicks that follow each other faster are one

void call(const QString& api, const QVariantMap& parameters, LQHTTPManager::Success success,
          LQHTTPManager::Failure failure) {
    LQHTTPManager::manager().GET(u"wexo.nimbara."_s + api, parameters, std::move(success),
                                 std::move(failure));
}

// What was begun for one user neither reaches nor changes the next one's lists.
bool isSignedIn(const QString& userId) {
    return LQUser::currentUser().userId() == userId;
}

// A call whose answer says no more than that it was done.
void order(const QString& api, const QVariantMap& parameters, LQSongCollectService::Completion completion) {
    const auto tell = [completion](bool succeeded) {
        if (completion)
            completion(succeeded);
    };
    // Signed out, nothing is sent and the completion isn't called.
    if (LQAccount::authorized())
        call(
            api, parameters, [tell](const QVariant&) { tell(true); },
            [tell](const LQError&) { tell(false); });
}

void queryLists(const QString& api, QVariantMap parameters, LQSongCollectService::Lists completion) {
    if (!LQAccount::authorized())
        return;
    // Taken before the call, to be compared with the user at the time of the answer.
    const QString userId = LQUser::currentUser().userId();
    parameters[u"userId"_s] = userId.toLongLong();
    call(
        api, parameters,
        [=](const QVariant& data) {
            if (isSignedIn(userId))
                completion(true, data.toMap()[u"collects"_s].toList());
            else
                completion(false, {});
        },
        [completion](const LQError&) { completion(false, {}); });
}

// The service lists songs by their numbers or, as a rule, with all that it knows of them.
QStringList songIdsIn(const QVariant& songs) {
    QStringList ids;
    for (const QVariant& song : songs.toList()) {
        // Takes both forms, even mixed: a map with songId 7, then the number 9, then 0 give "7"
        // and "9".
        const QVariant id = song.typeId() == QMetaType::QVariantMap ? song.toMap()[u"songId"_s] : song;
        if (id.toLongLong() > 0)
            ids << QString::number(id.toLongLong());
    }
    return ids;
}

QVariantMap firstPage(int size) {
    return {{u"page"_s, 1}, {u"pageSize"_s, size}};
}

} // namespace

LQSongCollectService& LQSongCollectService::globalService() {
    // The observer is registered inside the initialiser, so it happens once, however often the
    // service is asked for.
    static LQSongCollectService& service = []() -> LQSongCollectService& {
        static LQSongCollectService one;
        platform::NotificationCenter::defaultCenter().addObserver(&one, LQUserDidChangeNotification,
                                                                  [](const auto&) { one.userDidChange(); });
        return one;
    }();
    return service;
}

void LQSongCollectService::userDidChange() {
    // The notification waits for the sync, so that observers who ask isFavorite find the new
    // user's songs. After a sign-out the sync answers too, and they are told as well.
    favorites_.sync([this](const auto&) {
        platform::NotificationCenter::defaultCenter().post(LQFavoriteSongDidChangeNotification, this);
    });
}

void LQSongCollectService::setFavorite(bool favorite, const QList<qint64>& songIds, bool quiet,
                                       Completion completion) {
    const auto tell = [completion](bool succeeded) {
        if (completion)
            completion(succeeded);
    };
    if (!LQAccount::authorized()) {
        // After signing in the whole method runs anew, so userId below is that of the user who has
        // just come.
        LQAccount::checkLoginWithCompletion([=, this](const LQUser*, bool, bool cancelled) {
            if (cancelled)
                tell(false);
            else
                setFavorite(favorite, songIds, quiet, completion);
        });
        return;
    }
    // Stays -1 for several songs or none; the notification then carries -1 as its "id", and no
    // toast is shown.
    const qint64 single = songIds.size() == 1 ? songIds[0] : -1;
    const bool speaks = single > 0 && !quiet;
    const QString userId = LQUser::currentUser().userId();
    // Shared by the queue and the callbacks; end finds its entry by the pointer, so two changes of
    // the same songs stay distinct.
    const auto change = std::make_shared<FavoriteChange>(FavoriteChange{songIds, {}});
    const auto end = [=, this](bool succeeded) {
        // Leaves the queue first, since sendFavoriteChanges would otherwise still see this change
        // as an obstacle to later ones.
        std::erase(favoriteChanges_, change);
        sendFavoriteChanges();
        tell(succeeded);
    };
    const auto answered = [=, this](const QVariant& data) {
        // An answer alone isn't success: the service also has to confirm with "status".
        if (!isSignedIn(userId) || !data.toMap()[u"status"_s].toBool())
            return end(false);
        // Precedes the notification, whose observers may ask isFavorite at once.
        favorites_.change(userId, favorite, songIds);
        if (favorite && speaks)
            LQToast::show(u"歌曲收藏成功"_s);
        platform::NotificationCenter::defaultCenter().post(LQFavoriteSongDidChangeNotification, this,
                                                           {{u"id"_s, single}, {u"favorite"_s, favorite}});
        end(true);
    };
    const auto failed = [=](const LQError&) {
        if (speaks)
            LQToast::show(favorite ? u"歌曲收藏失败"_s : u"取消收藏失败，请稍候再试"_s);
        end(false);
    };
    // Holds change itself through end, a cycle of shared pointers that is broken when
    // sendFavoriteChanges takes the function out.
    change->send = [=, this] {
        // The sync also makes favorites_ hold this user's state; for another user's, its change
        // method would do nothing.
        favorites_.sync([=](const auto& known) {
            const QString verb = favorite ? u"favorite"_s : u"unfavorite"_s;
            if (!known || !isSignedIn(userId) || songIds.isEmpty())
                return end(false);
            // One song and several have different calls, with the verb put into the name:
            // "favorite" gives "favoritesong" here.
            if (songIds.size() == 1)
                return call(u"fav.songfavoriteservice.%1song"_s.arg(verb), {{u"songId"_s, single}}, answered,
                            failed);
            call(u"fav.favoriteservice."_s + verb,
                 {{u"type"_s, favoriteSongs}, {u"objectIds"_s, QVariantList(songIds.begin(), songIds.end())}},
                 answered, failed);
        });
    };
    favoriteChanges_.push_back(change);
    sendFavoriteChanges();
}

// Sends each change that shares no song with an earlier one in the queue, so opposite clicks reach
// the service in order. With {1}, {1, 2} and {3} queued, the first and third go, and the second
// follows once the first has ended.
void LQSongCollectService::sendFavoriteChanges() {
    for (auto change = favoriteChanges_.begin(); change != favoriteChanges_.end(); ++change) {
        const auto sharesSong = [&songIds = (*change)->songIds](const auto& earlier) {
            return std::ranges::any_of(earlier->songIds, [&](qint64 id) { return songIds.contains(id); });
        };
        // An empty send marks a change already under way. It is emptied before the call, so that a
        // later pass doesn't send it twice.
        if ((*change)->send && std::none_of(favoriteChanges_.begin(), change, sharesSong))
            std::exchange((*change)->send, {})();
    }
}

void LQSongCollectService::toggleFavorite(qint64 songId, bool quiet, std::function<void(bool)> willChange) {
    // Each click takes a new number and only the latest one's timer acts. Clicks at 0, 60 and 120
    // ms cause a single toggle, at about 220 ms.
    QTimer::singleShot(burst, this, [=, this, click = ++toggles_[songId]] {
        if (toggles_[songId] != click)
            return;
        // Read when the timer fires, so the toggle starts from the state known by then.
        const bool before = isFavorite(songId);
        if (willChange)
            willChange(before);
        setFavorite(!before, {songId}, quiet);
    });
}

bool LQSongCollectService::isFavorite(qint64 songId) const {
    return favorites_.contains(songId);
}

void LQSongCollectService::getFavoriteForSong(qint64 songId, std::function<void(bool)> completion) {
    // The state before the sync is captured with the call; if the answer differs, others are told
    // before the completion runs. With nobody signed in the answer is false.
    favorites_.sync([=, this, before = isFavorite(songId)](const auto& known) {
        const bool isFavorite = known && known->contains(songId);
        if (isFavorite != before)
            platform::NotificationCenter::defaultCenter().post(LQFavoriteSongDidChangeNotification, this);
        completion(isFavorite);
    });
}

void LQSongCollectService::fetchFavoriteSongIds(const std::optional<QList<qint64>>& songIds,
                                                SongIds completion) {
    favorites_.sync([=](const std::optional<QList<qint64>>& known) {
        // Nobody signed in counts as having no favourites, so the completion gets an empty list.
        const QList<qint64> favorites = known.value_or(QList<qint64>());
        if (!songIds)
            return completion(favorites);
        // Filters the songs asked about, which keeps their order rather than that of the
        // favourites.
        QList<qint64> among = *songIds;
        among.removeIf([&](qint64 id) { return !favorites.contains(id); });
        completion(among);
    });
}

void LQSongCollectService::queryMySongCollect(Lists completion) {
    queryLists(u"music.list.collectservice.getcollectbyuser"_s, {{u"page"_s, 1}, {u"limit"_s, 50}},
               std::move(completion));
}

void LQSongCollectService::queryMyFavSongCollect(Lists completion) {
    queryLists(u"fav.favoriteservice.getfavorites"_s,
               {{u"pagingVO"_s, firstPage(50)}, {u"type"_s, favoriteLists}}, std::move(completion));
}

void LQSongCollectService::querySongIds(const QString& collectId,
                                        std::function<void(bool, const QStringList&)> completion) {
    if (!LQAccount::authorized())
        return;
    const QString userId = LQUser::currentUser().userId();
    call(
        u"music.list.collectservice.getcollectdetail"_s,
        {{u"listId"_s, collectId}, {u"isFullTags"_s, 0}, {u"pagingVO"_s, firstPage(1000)}},
        [=](const QVariant& data) {
            // If a level is missing, the result is an empty list that still counts as success.
            const QVariant songs = data.toMap()[u"collectDetail"_s].toMap()[u"allSongs"_s];
            if (isSignedIn(userId))
                completion(true, songIdsIn(songs));
            else
                completion(false, {});
        },
        [completion](const LQError&) { completion(false, {}); });
}

void LQSongCollectService::createCollect(const QString& title, Completion completion) {
    order(u"music.list.collectservice.createcollect"_s, {{u"title"_s, title}}, std::move(completion));
}

void LQSongCollectService::deleteCollect(const QString& collectId, Completion completion) {
    order(u"music.list.collectservice.deletecollect"_s, {{u"listIds"_s, QVariantList{collectId}}},
          std::move(completion));
}

void LQSongCollectService::unFavoriteCollect(const QString& collectId, Completion completion) {
    // Wraps the completion so that the toast appears either way, even when the caller passed none.
    order(u"fav.collectfavoriteservice.unfavoritecollect"_s,
          {{u"collectId"_s, collectId}, {u"type"_s, favoriteLists}}, [completion](bool succeeded) {
              LQToast::show(succeeded ? u"歌单取消收藏成功"_s : u"歌单取消收藏失败"_s);
              if (completion)
                  completion(succeeded);
          });
}

void LQSongCollectService::addSongs(const QStringList& songIds, const QString& collectId,
                                    Completion completion) {
    if (!LQAccount::authorized() || collectId.isEmpty())
        return;
    const auto tell = [completion](bool succeeded) {
        if (completion)
            completion(succeeded);
    };
    call(
        u"music.list.collectservice.addsongs"_s, {{u"listId"_s, collectId}, {u"songIds"_s, songIds}},
        [=](const QVariant& data) {
            // The call can be answered and the songs still not added; "success" decides. A failed
            // call only tells the completion, without a toast.
            const bool added = data.toMap()[u"success"_s].toBool();
            tell(added);
            LQToast::show(added ? u"添加到歌单成功"_s : u"添加到歌单失败"_s);
            // Names the list, so that observers can tell whether the one they show has changed.
            if (added)
                platform::NotificationCenter::defaultCenter().post(LQCollectSongsDidChangeNotification,
                                                                   nullptr, {{u"collectId"_s, collectId}});
        },
        [tell](const LQError&) { tell(false); });
}
