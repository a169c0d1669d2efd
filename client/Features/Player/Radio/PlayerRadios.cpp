/*
 * Starts the service's radios. The plain ones share one path: a list is built, which asks for its
 * first songs at once, and it becomes the active list only after those songs have come and been
 * prepared, if no later choice has been made meanwhile. The similar-songs radio shows a searching
 * HUD, puts one song into its list and activates that list when the HUD has gone.
 */
#include "Gateway/LQReachabilityManager.h"
#include "LQSimilarRadioPlaylist.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Service/LQPlayerService.h"
#include "Widgets/HUD/LQProgressHUD.h"
#include "Widgets/HUD/LQToast.h"

using namespace Qt::StringLiterals;

namespace {

// What is active plays on until the radio has its first songs. One that gets
// none for lack of an answer is given up.
void playRadio(const std::function<bool()>& isWanted, const QString& identifier, const QVariantMap& params) {
    if (!LQReachabilityManager::sharedIntance().isReachable())
        return LQToast::show(u"网络错误，请稍候再试"_s);
    const auto list = std::make_shared<LQRadioPlaylist>(identifier, params);
    // The connection's lambda holds the list, and both go with this context object. deleteLater()
    // puts that off until the slot has returned.
    auto* const start = new QObject(&LQPlayerService::sharedInstance()); // holds the list meanwhile
    QObject::connect(list.get(), &LQRadioPlaylist::songsFetched, start, [=](bool succeeded) {
        start->deleteLater();
        if (succeeded)
            list->whenPrepared([=] {
                if (!isWanted())
                    return;
                LQPlaylistManager::sharedInstance().activePlaylist(list);
                LQPlayerService::sharedInstance().play();
            });
    });
    LQToast::show(u"正在播放%1电台"_s.arg(params[LQRadioNameKey].toString()));
}

} // namespace

void LQPlayerService::radioGuess() {
    playRadio(newWish(), u"guessRadio"_s, {{LQRadioTypeKey, 1}, {LQRadioNameKey, u"猜你喜欢"_s}});
}

void LQPlayerService::radioPrivate() {
    playRadio(newWish(), u"private"_s, {{LQRadioTypeKey, 7}, {LQRadioNameKey, u"私人"_s}});
}

void LQPlayerService::radioDifferent() {
    playRadio(newWish(), u"differentRadio"_s, {{LQRadioTypeKey, 0}, {LQRadioNameKey, u"Sonavel"_s}});
}

void LQPlayerService::radioArtist(qint64 artistId) {
    playRadio(newWish(), u"artist"_s,
              {{LQRadioTypeKey, 5}, {LQRadioExtraIdKey, artistId}, {LQRadioNameKey, u"艺人"_s}});
}

void LQPlayerService::radioSimilarSongs(qint64 songId) {
    const auto search = LQProgressHUD::hudWithImage(u"similar-searching"_s, u"正在寻找相似电台"_s);
    search->showAnimated(true);
    const auto list = std::make_shared<LQSimilarRadioPlaylist>(
        u"similarRadio"_s,
        QVariantMap{{LQRadioNameKey, u"相似歌曲"_s},
                    {LQRadioCustomApiKey, u"wexo.nimbara.recommend.songservice.getroamingsongs"_s},
                    {LQRadioCustomRequestParamsKey, QVariantMap{{u"songId"_s, songId}, {u"limit"_s, 20}}}});
    // Nothing else owns the list until it is active, so this callback has to hold it.
    list->prepareSimilarSongsForSongWithId(songId, [=, this, isWanted = newWish()](bool succeeded) {
        const auto start = [=, this] {
            if (!isWanted())
                return;
            if (!succeeded)
                return LQToast::show(u"没有找到相似歌曲"_s);
            LQPlaylistManager::sharedInstance().activePlaylist(list);
            // The given song is at index 0. If it is current already, play() stays with the list's
            // own position; otherwise index 1 begins with the first similar song.
            if (currentSong_ && currentSong_->songId == songId) {
                LQToast::show(u"下一首开始播放相似歌曲"_s);
                play();
            } else {
                LQToast::show(u"开始播放相似歌曲"_s);
                play(1);
            }
        };
        // start tests the wish only when it runs, so a choice made while the HUD goes away still
        // counts.
        if (search)
            search->dismissAnimated(true, start);
        else
            start();
    });
}
