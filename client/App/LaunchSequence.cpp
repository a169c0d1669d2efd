#include "AppDelegate.h"

#include "Base/Core/LQLogFactory.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Bridge/Command/LQApiCommand.h"
#include "Desktop/AudioDeviceDetectorSupport.h"
#include "Desktop/MenuBar/LQTraySupport.h"
#include "Desktop/SleepPrevention.h"
#include "Downloads/LQSongDownloadManager.h"
#include "Gateway/LQReachabilityManager.h"
#include "LQCommonAdapter.h"
#include "LQShellAdapter.h"
#include "Library/Database/LQDBManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Migration/LQAppMigrater.h"
#include "Migration/LQMigration.h"
#include "Pages/Profile/WebProfile.h"
#include "Player/NowPlaying/LQNowPlayingInfoUpdater.h"
#include "Player/SoundEffect/LQPlayerSoundEffectService.h"
#include "SettingsPage/About/CacheCleaning.h"
#include "Statistics/CrashReport/LQCrashReport.h"
#include "Statistics/LQStatistics.h"
#include "UsagePing.h"
#include "WebCache/LQWebPreloadService.h"
#include "platform/MainThread.h"
#include "platform/TextSize.h"
#include "platform/WindowEffects.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <QThreadPool>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// The play queue keeps what pages learn about songs.
void announceAnswersForPages() {
    for (const char* api : {"songservice.getsongs", "list.collectservice.getcollectsongs",
                            "billboardservice.getbillboarddetail"})
        LQApiCommand::registerHybridAspectApi(u"wexo.nimbara.music."_s + QLatin1String(api));
    LQApiCommand::registerHybridAspectApi(u"wexo.nimbara.fav.songfavoriteservice.getfavoritesongs"_s);
    LQApiCommand::registerHybridAspectApi(u"wexo.nimbara.music.albumservice.getalbumdetail"_s);
}

} // namespace

// The order matters: each step may rely on those before it, and on nothing
// after. A step returns at once; what takes long goes on in the background, or
// waits until the window can be seen.
const std::vector<AppDelegate::LaunchStep>& AppDelegate::launchSequence() {
    static const std::vector<LaunchStep> steps{
        {"quiet log", [](auto&) { LQLogFactory::sharedInstance().setSystemLogLevel(LQLogNothing); }},
        {"usage ping", [](auto&) { sendUsagePing(); }},
        {"usage statistics", [](auto&) { LQStatistics::setup(); }},
        {"crash reports", [](auto&) { LQCrashReport::reportCrash(); }},
        {"pages' cache", [](auto&) { WebProfile::removeCache(); }},
        {"offline pages", // in time for the first page, which is asked for after the same paint
         [](auto& app) {
             app.afterFirstPaint([] { LQWebPreloadService::setupWithAppKey(LQServiceSettings::appKey); });
         }},
        {"commands, pages' events", [](auto&) { LQShellAdapter::setUp(); }},
        {"links, environment, style", [](auto&) { LQCommonAdapter::setUp(); }},
        {"files of the last run", [](auto&) { CacheCleaning::beginNewRun(); }},
        {"the display's sleep", [](auto&) { SleepPrevention::setUp(); }},
        {"music database", [](auto&) { LQDBManager::sharedInstance(); }},
        {"local music", [](auto&) { LQLocalMusic::setupLocalMusic(); }},
        {"an earlier client's music", [](auto&) { LQMigration::migrate(); }},
        {"the desktop's text size", [](auto&) { platform::followTextSize(); }},
        {"windows that come up", [](auto&) { platform::watchWindowsComeUp(); }},
        {"main window", [](auto& app) { app.setupMainViewController(); }},
        {"an earlier client's data",
         [](auto& app) {
             app.afterFirstPaint([&app] {
                 platform::runOnMainThreadAfter(1500ms, &app, [] { LQAppMigrater::migrateWithCompletion(); });
             });
         }},
        {"updates", [](auto& app) { app.afterFirstPaint([&app] { app.checkForUpdate(true); }); }},
        {"player in the desktop's controls", [](auto& app) { LQNowPlayingInfoUpdater::setUp(app.remote()); }},
        {"sound effects",
         [](auto& app) { app.afterFirstPaint([] { LQPlayerSoundEffectService::sharedInstance(); }); }},
        {"tray",
         [](auto& app) {
             app.afterFirstPaint([&app] {
                 LQTraySupport& tray = LQTraySupport::sharedInstance();
                 QObject::connect(&tray, &LQTraySupport::mainWindowWanted, &app,
                                  &AppDelegate::showMainWindow);
                 tray.rebuildTrayViewIfNeed();
             });
         }},
        {"the desktop's \"Quit\"",
         [](auto& app) { app.afterFirstPaint([&app] { app.quitWindow_.appear(); }); }},
        {"sound devices", [](auto& app) { new AudioDeviceDetectorSupport(&app); }},
        {"downloads", [](auto&) { platform::runOnMainThread([] { LQSongDownloadManager::instance(); }); }},
        // When the pages' engine has started, so that the first song finds them there.
        {"decoders",
         [](auto& app) {
             app.afterFirstPaint([&app] {
                 platform::runOnMainThreadAfter(
                     2s, &app, [] { QThreadPool::globalInstance()->start(tonvale::loadDecoders); });
             });
         }},
        {"network", [](auto& app) { app.afterFirstPaint([] { LQReachabilityManager::sharedIntance(); }); }},
        {"song details that pages fetch", [](auto&) { announceAnswersForPages(); }},
    };
    return steps;
}
