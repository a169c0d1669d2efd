#include "AppDelegate.h"

#include "Core/LQLogFactory.h"
#include "CrashReport/LQCrashReport.h"
#include "Environment/LQServiceSettings.h"
#include "LQCommonAdapter.h"
#include "LQReachabilityManager.h"
#include "MainThread.h"
#include "Neighbours.h"
#include "Statistics/LQStatistics.h"
#include "UsagePing.h"

// The order matters: each step may rely on those before it, and on nothing
// after. A step returns at once; what takes long goes on in the background, or
// waits until the window can be seen.
const std::vector<AppDelegate::LaunchStep>& AppDelegate::launchSequence() {
    static const std::vector<LaunchStep> steps{
        {"quiet log", [](auto&) { LQLogFactory::sharedInstance().setSystemLogLevel(LQLogNothing); }},
        {"usage ping", [](auto&) { sendUsagePing(); }},
        {"usage statistics", [](auto&) { LQStatistics::setup(); }},
        {"crash reports", [](auto&) { LQCrashReport::reportCrash(); }},
        {"offline pages", [](auto&) { Neighbours::all().packages->setUp(LQServiceSettings::appKey); }},
        {"links, environment, style", [](auto&) { LQCommonAdapter::setUp(); }},
        {"settings, hot keys", [](auto&) { Neighbours::all().settings->setUp(); }},
        {"music database", [](auto&) { Neighbours::all().localMusic->openDatabase(); }},
        {"local music", [](auto&) { Neighbours::all().localMusic->setUp(); }},
        {"an earlier client's data", [](auto&) { Neighbours::all().localMusic->migrate(); }},
        {"main window", [](auto& app) { app.setupMainViewController(); }},
        {"updates", [](auto& app) { app.afterFirstPaint([&app] { app.checkForUpdate(true); }); }},
        {"player", [](auto&) { Neighbours::all().player->setUp(); }},
        {"tray", [](auto&) { Neighbours::all().settings->rebuildTrayView(); }},
        {"sound devices", [](auto&) { Neighbours::all().settings->watchAudioDevices(); }},
        {"downloads", [](auto&) { platform::runOnMainThread([] { Neighbours::all().download->setUp(); }); }},
        {"network", [](auto&) { LQReachabilityManager::sharedIntance(); }},
    };
    return steps;
}
