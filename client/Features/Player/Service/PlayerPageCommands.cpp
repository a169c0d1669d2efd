#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "LQPlayerService.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "PlayerCommands.h"
#include "Shell/Command/LQCommandManager.h"

using namespace Qt::StringLiterals;

namespace {

class LQPlayerStatusHybridCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        const LQPlayerService& player = LQPlayerService::sharedInstance();
        const auto song = player.currentSong();
        numberedReply(view, param)
            .responseSuccess(QVariantMap{{u"currentSong"_s, LQPlayerService::dictionaryWithSong(
                                                                song ? song : std::make_shared<LQSong>())},
                                         {u"progress"_s, player.progress()},
                                         {u"status"_s, player.statusText()}});
    }
};

// The list that a page asks for; without a name, an empty answer.
struct PageList {
    explicit PageList(const QVariantMap& param)
        : name(param.value(u"playlist"_s).toString()),
          list(LQPlaylistManager::sharedInstance().listById(name)) {}
    QString name;
    std::shared_ptr<LQSongPlaylist> list;
};

class LQPlaylistGetHybridCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        const PageList asked(param);
        QVariantList entries;
        for (const PlayItemPtr& item : asked.list ? asked.list->audioPlaylist()->items() : PlayItems()) {
            QVariantMap entry{{u"duration"_s, item->duration}};
            entry.insert(item->userInfo);
            entries << entry;
        }
        numberedReply(view, param)
            .responseSuccess(QVariantMap{{u"playlist"_s, asked.name}, {u"list"_s, entries}});
    }
};

class LQPlaylistGetModeHybridCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        const PageList asked(param);
        numberedReply(view, param)
            .responseSuccess(
                QVariantMap{{u"playlist"_s, asked.name},
                            {u"mode"_s, asked.list ? asked.list->playModeString() : u"RepeatAll"_s}});
    }
};

} // namespace

void registerPlayerPageCommands() {
    LQCommandManager& commands = LQCommandManager::sharedInstance();
    commands.registerCommand<LQPlaylistGetHybridCommand>(u"lqhybrid://playlist/get"_s);
    commands.registerCommand<LQPlaylistGetModeHybridCommand>(u"lqhybrid://playlist/getMode"_s);
    commands.registerCommand<LQPlayerStatusHybridCommand>(u"lqhybrid://player/status"_s);
    for (const auto& [event, notification] :
         {std::pair(u"PlayItemChangedEvent"_s, LQPlayItemChangedNotification),
          std::pair(u"PlayerStatusChangedEvent"_s, LQPlayerStatusChangedNotification),
          std::pair(u"PlayModeChangedEvent"_s, LQPlayModeChangedEventNotification)})
        LQHybridEventCenter::sharedInstance().registerEventBridge(
            std::make_unique<LQBaseEventBridge>(event, notification));
}
