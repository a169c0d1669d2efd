/*
 * Compares each new sound output with the one before and pauses the player when the rules ask for
 * it.
 */
#include "AudioDeviceDetectorSupport.h"

#include "Player/Service/LQPlayerService.h"
#include "Settings/LQGlobalConfiguration.h"

bool OutputKindRules::shouldPause(Output now, bool pausesWithoutHeadphones) {
    using Monitor = platform::AudioOutputMonitor;
    // Returns before last_ changes, so Headphones, Other, Speaker still counts as going from
    // headphones to speaker.
    if (now == Monitor::Other)
        return false;
    const auto before = std::exchange(last_, now);
    if (before == Monitor::Headphones)
        return now == Monitor::Speaker && pausesWithoutHeadphones;
    // Leaving Bluetooth pauses whatever the setting says. On the first call there is no earlier
    // output, so this is false.
    return before == Monitor::Bluetooth && now != Monitor::Bluetooth;
}

AudioDeviceDetectorSupport::AudioDeviceDetectorSupport(QObject* parent) : QObject(parent) {
    connect(&monitor_, &platform::AudioOutputMonitor::outputChanged, this, [this](auto output) {
        if (rules_.shouldPause(output, LQGlobalConfiguration::enablePauseWhenHeadphoneOut()))
            LQPlayerService::sharedInstance().pause();
    });
}
