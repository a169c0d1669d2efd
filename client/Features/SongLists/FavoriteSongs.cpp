/*
 * Keeps a user's favourite song numbers in memory and storage, and catches up with the service
 * page by page from the last known version. A call to sync joins the run in progress or starts one
 * with fetchPage, which repeats itself until the service reports the end; finish then stores the
 * result and answers those who wait. The growing state travels through the callbacks by value, so
 * contains goes on reading the old list until finish replaces it.
 */
#include "FavoriteSongs.h"

#include "Account/LQUser.h"
#include "Base/Core/LQLogFactory.h"
#include "Gateway/Call/GatewayErrors.h"
#include "Gateway/LQHTTPManager.h"
#include "Statistics/LQStatistics.h"
#include "Storage/LQStorage.h"

#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int pageSize = 1000;
constexpr int removed = 2;

LQStorage storageOf(const QString& userId) {
    return LQStorage::storageForName(u"favorite.songid@"_s + userId);
}

} // namespace

// A user with nothing stored gets version 0, which makes the next sync fetch the whole list.
FavoriteSongs::State FavoriteSongs::load(const QString& userId) {
    const LQStorage storage = storageOf(userId);
    State state{userId, storage.objectForKey(u"v"_s).toULongLong(), {}};
    for (const QVariant& id : storage.objectForKey(u"ids"_s).toList())
        state.songIds << id.toLongLong();
    return state;
}

void FavoriteSongs::sync(SongIds completion) {
    const QString userId = LQUser::currentUser().userId();
    if (userId.isEmpty()) {
        // Deferred, so that the completion doesn't run before sync has returned.
        QTimer::singleShot(0, [completion] { completion({}); });
        return;
    }
    if (state_.userId != userId)
        state_ = load(userId);
    waiting_.push_back(std::move(completion));
    if (std::exchange(syncing_, true))
        return;
    changesMeanwhile_.clear();
    // Only this copy is emptied at version 0; state_ keeps the old songs to show, and to fall back
    // on after a failure.
    State known = state_;
    if (known.version == 0)
        known.songIds.clear(); // the service tells all
    fetchPage(known);
}

void FavoriteSongs::fetchPage(const State& state) {
    const auto succeeded = [this, state](const QVariant& data) {
        const QVariantMap answer = data.toMap();
        State next{state.userId, answer[u"maxUsn"_s].toULongLong(),
                   withEntries(state.songIds, answer[u"list"_s].toList())};
        QVariantMap report{{u"eof"_s, answer[u"eof"_s]}, {u"max"_s, answer[u"maxUsn"_s]}};
        if (answer[u"eof"_s].toBool())
            return finish(std::move(next));
        if (next.version == state.version) { // else it would go on for ever
            LQTrackLog(u"sync-songs-fix"_s, report);
            return finish(std::move(next));
        }
        report.insert({{u"from"_s, state.version}, {u"to"_s, next.version}});
        LQTrackLog(u"sync-songs-loop"_s, report);
        // The call carries no user, so each further page depends on who is signed in now.
        if (state.userId != LQUser::currentUser().userId()) // the next page would be another's
            return finish(std::move(next));
        fetchPage(next);
    };
    const auto failed = [this, state](const LQError& error) {
        LQLog(u"Default"_s, u"!!!!!! sync songs %1"_s.arg(error.message));
        // Pages that came before the failure are kept, and the next sync goes on from their
        // version.
        State next = state;
        // Only the service itself can say that the version is of no use.
        if (isRefusal(error))
            next.version = 0;
        // The list was to start anew, and nothing of the new one has come yet.
        if (state.version == 0 && state_.userId == state.userId)
            next.songIds = state_.songIds;
        finish(std::move(next));
    };
    LQHTTPManager::manager().GET(u"wexo.nimbara.fav.songfavoriteservice.syncsongs"_s,
                                 {{u"usn"_s, state.version}, {u"limit"_s, pageSize}, {u"eof"_s, true}},
                                 succeeded, failed);
}

void FavoriteSongs::finish(State state) {
    // Both are reset before anybody is told, because a completion may call sync again and must be
    // able to start a new run.
    syncing_ = false;
    const auto waiting = std::exchange(waiting_, {});
    if (state.userId != LQUser::currentUser().userId()) { // whoever waits asks of the new one
        for (const SongIds& completion : waiting)
            sync(completion);
        return;
    }
    // The new list replaces state_ as a whole, so changes made during the run are repeated on it.
    // Repeating one that the list already has alters nothing.
    for (const auto& change : changesMeanwhile_)
        change(state.songIds);
    state_ = std::move(state);

    LQStorage storage = storageOf(state_.userId);
    storage.setObject(QVariantList(state_.songIds.begin(), state_.songIds.end()), u"ids"_s);
    storage.setObject(state_.version, u"v"_s);
    // A copy, since a completion may change state_ while the others are still waiting.
    const QList<qint64> songIds = state_.songIds;
    for (const SongIds& completion : waiting)
        completion(songIds);
}

bool FavoriteSongs::contains(qint64 songId) const {
    return state_.userId == LQUser::currentUser().userId() && state_.songIds.contains(songId);
}

void FavoriteSongs::change(const QString& userId, bool favorite, const QList<qint64>& songIds) {
    if (state_.userId != userId)
        return;
    // Captures by value because finish may run it long after this call.
    const auto apply = [=](QList<qint64>& all) {
        for (const qint64 id : songIds) {
            if (!favorite)
                all.removeAll(id);
            else if (!all.contains(id))
                all.prepend(id);
        }
    };
    apply(state_.songIds);
    if (syncing_)
        changesMeanwhile_.push_back(apply);
}

// Entries apply in order: [1, 2] with 3 added and 1 removed becomes [3, 2]. A song already listed
// keeps its place.
QList<qint64> FavoriteSongs::withEntries(QList<qint64> songIds, const QVariantList& entries) {
    for (const QVariant& each : entries) {
        const QVariantMap entry = each.toMap();
        const qint64 id = entry[u"songId"_s].toLongLong();
        if (entry[u"op"_s].toInt() == removed)
            songIds.removeAll(id);
        else if (!songIds.contains(id))
            songIds.prepend(id);
    }
    return songIds;
}
