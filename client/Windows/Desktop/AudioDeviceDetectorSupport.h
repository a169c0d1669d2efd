#pragma once

#include "platform/AudioOutputMonitor.h"

// Whether the music has to pause because the sound would come out where it isn't
// wanted: of the machine's speaker, when the headphones have just gone.
class OutputKindRules {
public:
    using Output = platform::AudioOutputMonitor::Output;

    // The listener's choice counts for headphones with a cable only. The first
    // output is only remembered, others than the three known ones are not.
    bool shouldPause(Output now, bool pausesWithoutHeadphones);

private:
    std::optional<Output> last_;
};

// Pauses the player by these rules, as long as it exists.
class AudioDeviceDetectorSupport : public QObject {
    Q_OBJECT
public:
    explicit AudioDeviceDetectorSupport(QObject* parent = nullptr);

private:
    platform::AudioOutputMonitor monitor_{this};
    OutputKindRules rules_;
};
