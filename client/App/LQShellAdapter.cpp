#include "LQShellAdapter.h"

#include "Bridge/Command/LQApiCommand.h"
#include "Bridge/Command/LQEventCommands.h"
#include "Bridge/Command/LQPageCommands.h"
#include "Bridge/Command/LQUploadImageCommand.h"
#include "Pages/LQWebContainerFactory.h"
#include "Pages/Profile/WebProfile.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Shell/Neighbours.h"
#include "Shell/Provider/ShellCommands.h"
#include "Shell/Rewrite/LQRewriteChain.h"
#include "Shell/Valve/LQValves.h"
#include "Widgets/Alert/LQAlert.h"

using namespace Qt::StringLiterals;

namespace {

class SidebarCommands : public LQFunctionRouteCommand {
public:
    SidebarCommands()
        : LQFunctionRouteCommand({{u"tab"_s, [](const QVariantMap& param) {
                                       Neighbours::all().sidebar->selectMenu(
                                           param.value(u"index"_s).toInt(),
                                           LQFlag(param.value(u"logHistory"_s)));
                                   }}}) {}
};

class MainWindowCommands : public LQFunctionRouteCommand {
public:
    MainWindowCommands()
        : LQFunctionRouteCommand(
              {{u"player/miniMode"_s,
                [](const QVariantMap&) { Neighbours::all().mainWindow->enterOrExitMiniMode(); }},
               {u"player/playlist"_s,
                [](const QVariantMap&) { Neighbours::all().mainWindow->showOrHiddenPlayList(); }},
               {u"player/show"_s,
                [](const QVariantMap&) { Neighbours::all().mainWindow->showOrHiddenImmersivePlayer(); }}}) {}
};

void registerCommands(LQCommandManager& manager) {
    manager.registerCommand<LQProxyCommand>(u"lqcommand://proxycommand"_s);
    manager.registerCommand<LQHybridEventSubscribeCommand>(u"lqhybrid://event/subscribe"_s);
    manager.registerCommand<LQHybridEventUnSubscribeCommand>(u"lqhybrid://event/unsubscribe"_s);
    manager.registerCommand<LQSearchCommand>(u"pelora://search"_s);
    manager.registerCommand<LQSongCommand>(u"pelora://song"_s);
    manager.registerCommand<LQArtistCommand>(u"pelora://artist"_s);
    manager.registerCommand<LQAlbumCommand>(u"pelora://album"_s);
    manager.registerCommand<LQApiCommand>(u"lqhybrid://wexo/send"_s);
    manager.registerCommand<LQUploadImageCommand>(u"lqhybrid://upload/image"_s);
    manager.registerCommand<LQAccountCommand>(u"lqcommand://account/login"_s);
    manager.registerCommand<LQVIPCommand>(u"pelora://member"_s);
    manager.registerCommand<LQToastCommand>(u"lqcommand://system/toast"_s);
    manager.registerCommand<LQNetworkHybridCommand>(u"lqcommand://network/getNetworkStatus"_s);
    manager.registerCommand<LQSharingCommand>(u"lqcommand://share/pick"_s);
    for (const QString& alias : {u"debug://track/on"_s, u"debug://track/off"_s, u"debug://env/show"_s,
                                 u"debug://env/debug"_s, u"debug://env/preview"_s, u"debug://env/release"_s,
                                 u"debug://update/url"_s, u"debug://update/seturl"_s})
        manager.registerCommand<LQDebuggingCommand>(alias);

    const Neighbours& neighbours = Neighbours::all();
    neighbours.songCollect->registerLQShell();
    neighbours.player->registerLQShell();
    neighbours.localMusic->registerLQShell();
    neighbours.download->registerLQShell();

    for (const QString& alias : {u"lqcommand://goto"_s, u"lqcommand://refresh"_s,
                                 u"lqcommand://showSetting"_s, u"lqcommand://container/back"_s})
        manager.registerCommand<LQWebContainerCommands>(alias);
    manager.registerCommand<SidebarCommands>(u"lqcommand://tab"_s);
    for (const QString& alias :
         {u"lqcommand://player/miniMode"_s, u"lqcommand://player/playlist"_s, u"lqcommand://player/show"_s})
        manager.registerCommand<MainWindowCommands>(alias);
}

} // namespace

void LQShellAdapter::setUp() {
    LQShell& shell = LQShell::sharedInstance();
    shell.setEnableRecordExecuteLog(true);
    shell.configPipeline(std::make_unique<LQMacPipelineConfiguration>());
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    manager.registerPluginCommandExecutor(std::make_shared<LQMacHttpURLCommandExecutor>());
    manager.registerCommandExecutor(std::make_unique<LQHybridCommandExecutor>());
    registerCommands(manager);
    LQAlert::registerWebViewFactory(WebProfile::plainView);
    LQRewriteChain::sharedInstance().addRules(
        {{u"pelora://song/(\\d+)"_s, u"pelora://song?id=$1"_s, u"pelora"_s},
         {u"pelora://artist/(\\d+)"_s, u"pelora://artist?id=$1"_s, u"pelora"_s},
         {u"pelora://album/(\\d+)"_s, u"pelora://album?id=$1"_s, u"pelora"_s}});
}
