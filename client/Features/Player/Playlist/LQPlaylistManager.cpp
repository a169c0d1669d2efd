/*
 * Holds the lists and their statistics by identifier, with a weak pointer to the active list. A
 * change to a list sets a flag and calls save(), which takes a snapshot on the main thread, writes
 * it on a serial queue and comes back to the main thread to see whether more has changed. When the
 * application ends, it waits for that queue and writes the active list once more. Apart from this,
 * it passes the songs in certain service answers on to the song store.
 */
#include "LQPlaylistManager.h"

#include "LQPlaylistStorageService.h"
#include "LQSongPlaylist.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Player/Service/LQPlayerService.h"
#include "Player/Statistics/LQPlayerStatisicsUtil.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

#include <QCoreApplication>
#include <QPointer>

using namespace Qt::StringLiterals;
using platform::NotificationCenter;

namespace {

// Becomes null by itself when the manager is destroyed, so sharedInstance() can't return a
// dangling one.
QPointer<LQPlaylistManager> instance;

} // namespace

LQPlaylistManager& LQPlaylistManager::sharedInstance() {
    return instance ? *instance : *new LQPlaylistManager(qApp);
}

LQPlaylistManager::LQPlaylistManager(QObject* parent) : QObject(parent) {
    // Comes first, because activePlaylist() posts notifications, and an observer that asks for
    // sharedInstance() would otherwise make a second manager.
    instance = this;
    // Restored before the observer below is added, so that loading a list doesn't count as a
    // change to save.
    activePlaylist(LQPlaylistStorageService::lastSongPlaylist());
    NotificationCenter::defaultCenter().addObserver(this, LQPlaylistModifiedNotification,
                                                    [this](const auto&) {
                                                        hasChangedSince_ = true;
                                                        save();
                                                    });
    connect(&platform::ApplicationLifecycle::instance(), &platform::ApplicationLifecycle::willTerminate, this,
            [this] {
                // The empty task gets its turn after the saves already queued, so that none of
                // them can overwrite the last one. That one runs right here, whether or not a
                // change was noted.
                saves_.sync([] {});
                LQPlaylistStorageService::save(LQPlaylistStorageService::snapshot(*activeList()));
            });
    rememberSongsOfPages();
}

LQPlaylistManager::~LQPlaylistManager() = default;

std::shared_ptr<LQSongPlaylist> LQPlaylistManager::activeList() {
    // Empty before the first activation, or once the list has been replaced in playlists_ and
    // nobody else holds it.
    auto list = activePlaylist_.lock();
    if (!list) {
        activePlaylist_ = list = listById(u"mainlist"_s);
        list->prepare(); // an empty list is ready: who wants to play hears that there is nothing
    }
    return list;
}

std::shared_ptr<LQSongPlaylist> LQPlaylistManager::listById(const QString& identifier) {
    if (identifier.isEmpty())
        return {};
    // A reference into the hash: a missing list is inserted as null and filled in through it.
    auto& list = playlists_[identifier];
    if (!list)
        list = std::make_shared<LQSongPlaylist>(identifier);
    return list;
}

void LQPlaylistManager::activePlaylist(const std::shared_ptr<LQSongPlaylist>& list) {
    if (!list || list->identifier().isEmpty())
        return;
    // Must come before activate(), which keeps just a weak pointer; the hash is what holds the
    // list.
    playlists_[list->identifier()] = list;
    activate(list);
}

void LQPlaylistManager::activePlaylistByIdentifier(const QString& identifier) {
    if (const auto list = listById(identifier))
        activate(list);
}

void LQPlaylistManager::activate(const std::shared_ptr<LQSongPlaylist>& list) {
    if (activePlaylist_.lock() == list)
        return;
    // Set before the notifications go out, so that observers who call activeList() get the new
    // list.
    activePlaylist_ = list;
    NotificationCenter& center = NotificationCenter::defaultCenter();
    center.post(LQPlaylistActiveChangedNotification);
    center.post(LQPlayModeChangedEventNotification, nullptr,
                {{u"playlist"_s, list->identifier()}, {u"mode"_s, list->playModeString()}});
}

void LQPlaylistManager::openOfflineMode(bool offline) {
    for (const auto& list : std::as_const(playlists_))
        list->setOfflineMode(offline);
}

std::shared_ptr<LQPlayerStatistics> LQPlaylistManager::activeStatisicsUtil() {
    auto& statistics = statistics_[activeList()->identifier()];
    if (!statistics)
        statistics = std::make_shared<LQPlayerStatisicsUtil>(
            [] { return LQPlayerService::sharedInstance().playQuality(); });
    return statistics;
}

void LQPlaylistManager::registerStatisicsObject(std::shared_ptr<LQPlayerStatistics> statistics,
                                                const QString& playlistId) {
    // A null pointer takes a registration back: activeStatisicsUtil() then makes the default one
    // again.
    if (!playlistId.isEmpty())
        statistics_[playlistId] = std::move(statistics);
}

// What a page has just shown is likely to be played next.
void LQPlaylistManager::rememberSongsOfPages() {
    const QString billboard = u"wexo.nimbara.music.billboardservice.getbillboarddetail"_s;
    for (const QString& api : {u"wexo.nimbara.music.songservice.getsongs"_s,
                               u"wexo.nimbara.music.list.collectservice.getcollectsongs"_s, billboard,
                               u"wexo.nimbara.fav.songfavoriteservice.getfavoritesongs"_s,
                               u"wexo.nimbara.music.albumservice.getalbumdetail"_s}) {
        const QString key = api == billboard ? u"items"_s : u"songs"_s;
        // The service's method name is also the name of the notification that carries its answer.
        // An answer without the key gives an empty list of songs.
        NotificationCenter::defaultCenter().addObserver(
            this, api, [key](const platform::Notification& answer) {
                QList<std::shared_ptr<LQRemoteSong>> songs;
                for (const QVariant& record : answer.userInfo.value(key).toList())
                    songs << std::make_shared<LQRemoteSong>(record.toMap());
                LQRemoteSongDataCenter::sharedInstance().storeSongs(songs);
            });
    }
}

// One save at a time, each of the list as it is when the save begins.
void LQPlaylistManager::save() {
    // The order matters: while a save runs, the flag isn't touched, and the call at that save's
    // end finds it. Three changes during one save thus lead to one more save, not three.
    if (isSaving_ || !std::exchange(hasChangedSince_, false))
        return;
    isSaving_ = true;
    // The snapshot is taken here, on the main thread, so the task doesn't touch the live list.
    saves_.async([self = QPointer(this), queue = LQPlaylistStorageService::snapshot(*activeList())] {
        LQPlaylistStorageService::save(queue);
        // The two flags belong to the main thread. The manager may be gone by then, hence the
        // guarded pointer.
        platform::runOnMainThread([self] {
            if (!self)
                return;
            self->isSaving_ = false;
            self->save();
        });
    });
}
