/*
 * Gives the short texts shown in place of a lyric; forCurrentSong picks among them by the player's
 * song.
 */
#include "LyricTips.h"

#include "Player/Service/LQPlayerService.h"
#include "Song/LQRemoteSong.h"

using namespace Qt::StringLiterals;

QString LyricTips::slogan() {
    return u"Pelora音乐·听见每一首歌"_s;
}

QString LyricTips::loading() {
    return u"加载中..."_s;
}

QString LyricTips::noLyric(bool isOneLine) {
    return isOneLine ? u"暂无动态歌词"_s : u"暂无歌词"_s;
}

QString LyricTips::forCurrentSong(bool isOneLine) {
    const auto song = LQPlayerService::sharedInstance().currentSong();
    if (!song || song->songId <= 0)
        return isOneLine ? slogan() : u"Pelora音乐·Sonavel"_s;
    // Null for a song of another class, which then gets the ordinary notice, as does a remote one
    // that isn't instrumental.
    const auto* const remote = dynamic_cast<const LQRemoteSong*>(song.get());
    return remote && remote->musicType == LQRemoteSong::instrumental ? u"纯音乐，请欣赏"_s
                                                                     : noLyric(isOneLine);
}
