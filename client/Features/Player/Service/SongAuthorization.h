#pragma once

#include "Song/LQRemoteSong.h"

#include <functional>
#include <optional>

// What of a song this listener may hear. Main thread only.
namespace SongAuthorization {

// The best quality that may be heard, up to the one asked for.
std::optional<qint64> allowedQuality(const LQRemoteSong& song, qint64 quality);

// Where the song is heard at that quality or the next lower one that has an address; null: nowhere.
QString playableListenUrl(const LQRemoteSong& song, qint64 quality);

// Asks the service for the song as it is now, then the listener for what is
// missing: sign-in, membership, payment. `callback` gets no song when there are
// no details. It may never run, when a page for membership or payment was opened.
// Nobody is asked for a song that isn't wanted any more by then.
using Callback = std::function<void(const std::shared_ptr<LQRemoteSong>& song, bool allowed)>;
void authorize(
    qint64 songId, qint64 quality, bool canDegrade, const Callback& callback,
    const std::function<bool()>& isWanted = [] { return true; });

} // namespace SongAuthorization
