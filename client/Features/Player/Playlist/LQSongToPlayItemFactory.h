#pragma once

#include "Library/LQRemoteSongDataCenter.h"
#include "Player/AudioPlayer/LQAudioPlayItem.h"

// Gets play items their song and their address: of a file where local music has
// the song, else of the best quality up to the preferred one that this user may
// hear. Main thread only.
class LQSongToPlayItemFactory : public LQAudioPlayerPlayItemDetailProvider {
public:
    explicit LQSongToPlayItemFactory(LQRemoteSongDataCenter& songs = LQRemoteSongDataCenter::sharedInstance())
        : songs_(songs) {}

    bool canPreparePlayItem(const LQAudioPlayItem& item) const override;
    void preparePlayItemIfNeeded(const PlayItemPtr& item) override;
    // All in as few requests as possible. `complete` is called once, at once if nothing has to be asked for.
    void preparePlayItemsIfNeeded(const PlayItems& items, const std::function<void()>& complete);

private:
    LQRemoteSongDataCenter& songs_;
};
