/*
 * Delivers a desktop notification when a different song has come up while the application is
 * inactive, the setting allows it and the player has started. A click on it is passed on as a
 * signal; its button plays the next song after a short delay.
 */
#include "SongChangeNotice.h"

#include "Player/Service/LQPlayerService.h"
#include "Settings/LQGlobalConfiguration.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/MainThread.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

SongChangeNotice::SongChangeNotice(QObject* parent) : QObject(parent) {
    connect(&notification_, &platform::UserNotification::clicked, this,
            &SongChangeNotice::mainWindowRequested);
    connect(&notification_, &platform::UserNotification::buttonClicked, this, [this] {
        // The message goes first.
        platform::runOnMainThreadAfter(
            500ms, this, [] { LQPlayerService::sharedInstance().playNext(u"local-notification"_s); });
    });
}

void SongChangeNotice::songDidChange(const LQSimpleSongVM& song, const QImage& cover) {
    const bool isSame = song.isSameSong(lastSong_); // its preparation has ended
    // Stored before the other conditions are tested, so a song that came up while the application
    // was active isn't announced when it is reported again later.
    lastSong_ = song;
    if (isSame || platform::ApplicationLifecycle::isActive() || !LQGlobalConfiguration::noticeOnPlay() ||
        !LQPlayerService::sharedInstance().didStartPlay())
        return;
    notification_.deliver(
        {song.songName, u"%1 - %2"_s.arg(song.artistName, song.songName), cover, u"下一首"_s});
}
