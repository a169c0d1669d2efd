/*
 * Works out, from facts passed in, where a song plays from, whether it may begin and what to do
 * when it fails. The results are values for the caller to act on, and no state is kept between
 * calls. The last two functions test their cases in order, so each case relies on those above it
 * having been ruled out.
 */
#include "PlayDecisions.h"

using namespace Qt::StringLiterals;

ListenAddress listenAddress(const LQRemoteSong& song, qint64 quality) {
    for (; quality >= LQQualityLowest; --quality) {
        // Only a null address sends the search one quality down: with 4 allowed and addresses at 3
        // and 2, the one at 3 wins.
        if (const QString url = song.listenUrlForQuality(quality); !url.isNull())
            return {url, quality};
    }
    return {};
}

PlaySource choosePlaySource(const LQRemoteSong& song, std::optional<qint64> allowedQuality,
                            const std::optional<CachedSong>& cached, bool isReachable) {
    PlaySource source;
    if (allowedQuality) {
        const ListenAddress address = listenAddress(song, *allowedQuality);
        source.url = address.url;
        // Without an address the quality is -1; raised to Standard (2), it lets a cached copy of 2
        // or better pass as good enough below.
        source.quality = std::max<qint64>(address.quality, LQQualityStandard);
    }
    const bool isGoodEnough = cached && cached->quality >= source.quality;
    // A cached 3 gives way to a stream of 4, but offline it plays all the same.
    if (cached && (isGoodEnough || !isReachable))
        return {cached->path, cached->quality, true};
    if (cached && source.url.isNull())
        return {cached->path, source.quality, true};
    source.needsDetails = song.playURLHasExpired();
    return source;
}

bool isWholeStream(qint64 listed, qint64 onDisk) {
    // With 100 on disk, 96 to 104 listed pass (4 * 20 < 100), 95 and 105 don't.
    return listed > 0 && std::abs(listed - onDisk) * 20 < onDisk; // 5 %
}

BeforePlaying decideBeforePlaying(const std::optional<SongToPlay>& song, bool isReachable) {
    using enum BeforePlaying;
    if (!song)
        return Nothing;
    if (song->isLocal)
        return song->isRemoved && !song->isOfService ? SayRemoved : Play;
    if (!isReachable)
        return song->isCached ? Play : SayOffline;
    if (song->hasAddress || song->wasAuthorized)
        return Play; // may be heard, but has no file? The player says so
    if (song->hasRights)
        return Authorize;
    if (song->isCached)
        return Play;
    // wasFetched ends the round: details that brought neither an address nor rights aren't fetched
    // again.
    return song->wasFetched ? SayOffline : FetchDetails;
}

Recovery decideRecovery(const std::optional<FailedItem>& item, bool isReachable) {
    using enum Recovery::Action;
    if (!item)
        return {Stop, u"没有可以播放的歌曲"_s};
    // Tested before the rest, so that a missing device neither removes a local song nor counts
    // against it.
    if (item->isSilenced)
        return {Stop, u"没有找到声音输出设备，请检查后再试"_s};
    const bool isFile =
        item->isLocal ? !item->isFileMissing : !item->url.isNull() && !item->url.startsWith("http"_L1);
    if (isFile && item->mayStillPlay)
        return {Stop}; // its disk has to wake up first
    if (item->isLocal && item->isOfService)
        return {PlayOnline,
                item->isFileMissing ? u"检测到下载的歌曲文件已经被删除,自动为你播放在线音频"_s : QString()};
    if (item->isLocal)
        return {RemoveItem,
                item->isFileMissing ? u"检测到导入的音频文件被删除,自动为你清理"_s : u"本地歌曲无法播放"_s,
                true};
    const QString offline = u"网络错误，请稍候再试"_s;
    if (item->url.isNull())
        return {Stop, isReachable && item->hasRights ? u"此歌曲暂无版权, 已为您暂停播放"_s : offline, true};
    // Once the item was prepared from a new address these ways are closed, so a second failure
    // stops instead of going round again.
    if (!item->wasPrepared) {
        if (isFile)
            return {PlayOnline};
        if (item->isCached)
            return {PlayCached};
        if (isReachable && (item->hasExpired || item->wasRefused))
            return {PlayOnline};
    }
    if (!isReachable)
        return {Stop, offline};
    return {Stop, item->mayStillPlay ? QString() : offline, true};
}
