#include "LQPontelAdapter.h"

#include "Bridge/Command/LQPageCommands.h"
#include "Bridge/Event/LQEventBridges.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/Provider/ShellCommands.h"
#include "platform/ApplicationLifecycle.h"

using namespace Qt::StringLiterals;

void LQPontelAdapter::setUp() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    // Pages use both schemes.
    manager.registerCommand<LQUserHybridCommand>(u"lqybrid://account/getUserInfo"_s);
    manager.registerCommand<LQUserHybridCommand>(u"lqhybrid://account/getUserInfo"_s);
    manager.registerCommand<LQDownloadListCommand>(u"lqhybrid://download/list"_s);
    manager.registerCommand<LQSongFavoriteCommand>(u"lqhybrid://song/favorite"_s);
    manager.registerCommand<LQSongUnfavoriteCommand>(u"lqhybrid://song/unfavorite"_s);
    manager.registerCommand<LQSongFavoriteIdsCommand>(u"lqhybrid://song/getFavoriteIds"_s);
    manager.registerCommand<LQImagePreviewCommand>(u"lqcommand://preview/image"_s);

    LQHybridEventCenter& events = LQHybridEventCenter::sharedInstance();
    events.registerEventBridge(std::make_unique<LQUserChangedEventBridge>());
    events.registerEventBridge(std::make_unique<LQApplicationActiveEventBridge>());
    for (auto& bridge : plainEventBridges())
        events.registerEventBridge(std::move(bridge));
    auto& lifecycle = platform::ApplicationLifecycle::instance();
    QObject::connect(&lifecycle, &platform::ApplicationLifecycle::didBecomeActive, &events, [] {
        platform::NotificationCenter::defaultCenter().post(u"NSApplicationDidBecomeActiveNotification"_s);
    });
}
