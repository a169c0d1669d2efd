#include "LQShellAdapter.h"

#include "Account/AccountCommands.h"
#include "Account/LQUser.h"
#include "AppDelegate.h"
#include "Bridge/BridgeCommands.h"
#include "DebuggingCommands.h"
#include "Downloads/LQSongDownloadShell.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Main/Window/LQMainContainerVC.h"
#include "Pages/LQWebContainerFactory.h"
#include "Pages/LinkCommands.h"
#include "Pages/Profile/WebProfile.h"
#include "Player/Service/PlayerCommands.h"
#include "Search/LQSearch.h"
#include "Sharing/LQSharingService.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQShell.h"
#include "Shell/Provider/ShellCommands.h"
#include "Shell/Valve/LQValves.h"
#include "SongLists/LQSongCollectService.h"
#include "Widgets/Alert/LQAlert.h"

using namespace Qt::StringLiterals;

namespace {

class MainWindowCommands : public LQFunctionRouteCommand {
public:
    MainWindowCommands()
        : LQFunctionRouteCommand(
              u"lqcommand"_s,
              {{u"player/miniMode"_s,
                [](const QVariantMap&) { AppDelegate::current().enterOrExitMiniMode(); }},
               {u"player/playlist"_s,
                [](const QVariantMap&) { AppDelegate::current().container().showOrHiddenPlayList(); }},
               {u"player/show"_s, [](const QVariantMap&) {
                    AppDelegate::current().container().showOrHiddenImmersivePlayerVC();
                }}}) {}
};

class LQMacAuthorityService : public LQAuthorityService {
    QString loginCommand() const override { return u"lqcommand://account/login"_s; }
    bool isLogin() const override { return LQUser::currentUser().isLogin(); }
};

class Pipeline : public LQMacPipelineConfiguration {
    std::unique_ptr<LQAuthorityService> authorityService() const override {
        return std::make_unique<LQMacAuthorityService>();
    }
};

} // namespace

void LQShellAdapter::setUp() {
    LQShell& shell = LQShell::sharedInstance();
    shell.setEnableRecordExecuteLog(true);
    shell.configPipeline(std::make_unique<Pipeline>());
    LQAlert::registerWebViewFactory(WebProfile::plainView);

    registerShellCommands();
    registerBridgeCommands();
    registerAccountCommands();
    LQSongCollectService::registerLQShell();
    registerLinkCommands();
    LQSearch::registerLQShell();
    LQSharingService::registerLQShell();
    registerPlayerCommands();
    registerPlayerPageCommands();
    registerWebContainerCommands();
    registerDebuggingCommands();
    LQCommandManager::sharedInstance().registerCommands<MainWindowCommands>();

    LQLocalMusic::registerLQShell();
    LQSongDownloadShell::registerLQShell();
}
