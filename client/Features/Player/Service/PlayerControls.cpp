/*
 * Counts the listener's clicks and carries them out, and ties buttons to the service. A bound
 * button sends its click through the same counted methods, then learns the outcome from the
 * service's signals. The state that buttons show is thus the service's own, not what the click
 * made of them.
 */
#include "LQPlayerService.h"
#include "SongLists/LQSongCollectService.h"
#include "Widgets/HUD/LQToast.h"

#include <QAbstractButton>

using namespace Qt::StringLiterals;

using Click = LQPlayControlTracking::Click;

void LQPlayerService::playOrPause(const LQPlayControlTracking& sender) {
    // Counted first: the kind of click is read from isPlaying_, which toggling may change.
    trackPlayOrPause(sender);
    togglePlaying();
}

void LQPlayerService::playPrevious(const LQPlayControlTracking& sender) {
    sender.track(Click::Previous);
    playPrevious();
}

void LQPlayerService::playNext(const LQPlayControlTracking& sender) {
    sender.track(Click::Next);
    playNext();
}

void LQPlayerService::toggleFavorite(const LQPlayControlTracking& sender, bool quiet) {
    if (!currentSong_)
        return;
    // Only songs with a positive identifier can be favorites; for the others the listener gets a
    // message and nothing is counted.
    if (currentSong_->songId <= 0)
        return LQToast::show(u"导入本地的歌曲暂不支持收藏"_s);
    // The click is counted in the callback, not here, so that a burst counts once; the lambda
    // keeps its own copy of the sender for that.
    LQSongCollectService::globalService().toggleFavorite(
        currentSong_->songId, quiet,
        [sender](bool isFavorite) { sender.track(isFavorite ? Click::Unfavorite : Click::Favorite); });
}

void LQPlayerService::trackPlayOrPause(const LQPlayControlTracking& sender) {
    // Named after what the click will do, so call this before the state changes.
    sender.track(isPlaying_ ? Click::Pause : Click::Play);
}

void LQPlayerService::trackFavorite(const LQPlayControlTracking& sender) {
    const bool isFavorite = currentSong_ && currentSong_->favorite;
    sender.track(isFavorite ? Click::Unfavorite : Click::Favorite);
}

void LQPlayerService::bindPlayButton(QAbstractButton* button) {
    // Bind a button only once: a second connection would toggle twice for each click. The
    // connection ends with the button or the service, so the captured pointers hold.
    connect(button, &QAbstractButton::clicked, this, [=, this] {
        // A checkable button has already flipped itself when clicked() arrives; this takes it back
        // until playingChanged() tells the real state.
        button->setChecked(isPlaying_); // until it does
        playOrPause(button);
    });
    connect(this, &LQPlayerService::playingChanged, button, &QAbstractButton::setChecked);
    button->setCheckable(true);
    button->setChecked(isPlaying_);
}

void LQPlayerService::bindPreviousButton(QAbstractButton* button) {
    connect(button, &QAbstractButton::clicked, this, [=, this] { playPrevious(button); });
}

void LQPlayerService::bindNextButton(QAbstractButton* button) {
    connect(button, &QAbstractButton::clicked, this, [=, this] { playNext(button); });
}

void LQPlayerService::bindFavoriteButton(QAbstractButton* button) {
    connect(button, &QAbstractButton::clicked, this, [=, this] {
        // Needed also because toggleFavorite() may decline, without a song or for an imported one,
        // and then no signal would correct the button.
        button->setChecked(currentSong_ && currentSong_->favorite);
        toggleFavorite(button);
    });
    connect(this, &LQPlayerService::currentSongFavoriteChanged, button, &QAbstractButton::setChecked);
    button->setCheckable(true);
    // The signal tells only of changes, so the present state is set by hand.
    button->setChecked(currentSong_ && currentSong_->favorite);
}
