#include "SleepPrevention.h"

#include "Player/Service/LQPlayerService.h"
#include "Settings/LQGlobalConfiguration.h"
#include "Statistics/LQStatistics.h"
#include "platform/NotificationCenter.h"
#include "platform/SleepInhibitor.h"

#include <QCoreApplication>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

platform::SleepInhibitor& inhibitor() {
    static QPointer<platform::SleepInhibitor> shared;
    if (!shared) {
        shared = new platform::SleepInhibitor(u"Pelora Music is playing."_s, qApp);
        QObject::connect(shared, &platform::SleepInhibitor::refused, shared, [](const QString& request) {
            LQTrackLog(u"sleep-error"_s, {{u"action"_s, request}});
        });
    }
    return *shared;
}

} // namespace

void SleepPrevention::setUp() {
    auto& center = platform::NotificationCenter::defaultCenter();
    center.removeObserver(&inhibitor());
    center.addObserver(&inhibitor(), LQPlayerStatusChangedNotification,
                       [](const auto&) { checkStatusForSleep(); });
}

void SleepPrevention::checkStatusForSleep() {
    if (LQGlobalConfiguration::preventSleepWhenPlaying() && LQPlayerService::sharedInstance().isPlaying())
        inhibitor().preventSleep();
    else
        inhibitor().allowSleep();
}
