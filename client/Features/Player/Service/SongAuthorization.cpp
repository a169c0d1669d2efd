#include "SongAuthorization.h"

#include "Library/LQRemoteSongDataCenter.h"
#include "PlayDecisions.h"
#include "Rights/LQRights.h"

namespace SongAuthorization {

constexpr auto listening = LQCopyOperationCondition::Listening;

std::optional<qint64> allowedQuality(const LQRemoteSong& song, qint64 quality) {
    const qint64 right = LQRights::rightToUseCopyOfDegradableQuality(song, quality, listening);
    return right == LQCopyOperationCondition::Allowed ? std::optional(quality) : std::nullopt;
}

QString playableListenUrl(const LQRemoteSong& song, qint64 quality) {
    const auto allowed = allowedQuality(song, quality);
    return allowed ? listenAddress(song, *allowed).url : QString();
}

void authorize(qint64 songId, qint64 quality, bool canDegrade, const Callback& callback,
               const std::function<bool()>& isWanted) {
    if (songId <= 0)
        return callback(nullptr, false);
    const auto judge = [=](const std::shared_ptr<LQRemoteSong>& song) {
        if (!song)
            return callback(nullptr, false);
        if (canDegrade && !playableListenUrl(*song, quality).isNull())
            return callback(song, true);
        if (!isWanted())
            return callback(song, false);
        LQRights::authorizeCopy(
            *song, quality, listening, [=] { authorize(songId, quality, canDegrade, callback, isWanted); },
            [=](bool granted) { callback(song, granted); });
    };
    LQRemoteSongDataCenter::sharedInstance().songById(songId, true, judge);
}

} // namespace SongAuthorization
