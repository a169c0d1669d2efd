#pragma once

#include "Song/LQRemoteSong.h"

#include <optional>

// What the player service decides before it acts. Nothing here asks or changes anything.

// A song that was heard to its end before, as a file on this machine.
struct CachedSong {
    QString path;
    qint64 quality = 0;
};

// The first address at that quality or below; null: there is none.
struct ListenAddress {
    QString url = {};
    qint64 quality = -1;
};
ListenAddress listenAddress(const LQRemoteSong& song, qint64 quality);

// Where a song of the service plays from.
struct PlaySource {
    QString url; // null: the song can't be heard as it stands
    qint64 quality = LQQualityStandard;
    bool isCached = false;
    bool needsDetails = false; // there is no address, or it has expired: the service has to be asked again
};

// `allowedQuality` is the best one that the listener may hear, none without a right.
PlaySource choosePlaySource(const LQRemoteSong& song, std::optional<qint64> allowedQuality,
                            const std::optional<CachedSong>& cached, bool isReachable);

// The stream is the whole song: about as long as the service says. `onDisk` in bytes.
bool isWholeStream(qint64 listed, qint64 onDisk);

// May this song begin?
enum class BeforePlaying {
    Play,
    Nothing,      // there is no song
    SayRemoved,   // its file is gone, and the service doesn't have it
    SayOffline,   // it isn't on this machine, and the service is out of reach
    Authorize,    // the listener has no right to it yet
    FetchDetails, // nothing is known of it
};

struct SongToPlay {
    bool isLocal = false;
    bool isRemoved = false;   // a local song only
    bool isOfService = false; // has an identifier there
    bool hasAddress = false;
    bool hasRights = false; // it is known what the listener may do with it
    bool isCached = false;
    // For this request already:
    bool wasFetched = false;
    bool wasAuthorized = false;
};
BeforePlaying decideBeforePlaying(const std::optional<SongToPlay>& song, bool isReachable);

// An item failed to play.
struct FailedItem {
    bool isLocal = false;
    bool isFileMissing = false; // of a local item
    bool isOfService = false;   // of a local item: the service has the song too
    QString url = {};
    bool hasRights = false;    // it is known what the listener may do with the song
    bool hasExpired = false;   // its address
    bool wasRefused = false;   // it never began: the address may be dead before its time
    bool isCached = false;     // the song is in the cache
    bool wasPrepared = false;  // from a new address, for this very play
    bool mayStillPlay = false; // it is only slow to begin
    bool isSilenced = false;   // no fault of its own: there is no sound device
};

struct Recovery {
    enum Action {
        Stop,
        PlayOnline, // from a new address, and go on where it was
        PlayCached, // instead of the stream
        RemoveItem, // from the list
    };
    Action action = Stop;
    QString message = {};
    bool isCounted = false; // as one more song that can't be played
};
Recovery decideRecovery(const std::optional<FailedItem>& item, bool isReachable);
