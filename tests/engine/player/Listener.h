#pragma once

#include "NullOutput.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <chrono>
#include <deque>
#include <functional>
#include <optional>
#include <string>

namespace test {

// A client of the facade: a main thread that runs when the test waits, a null
// output, and the events in the order of their arrival.
class Listener : public tonvale::KWMediaPlayerEventChangedProtocol,
                 public std::enable_shared_from_this<Listener> {
public:
    // With another output than the null one, `device` stays idle.
    static std::shared_ptr<Listener>
    make(std::function<std::unique_ptr<tonvale::AudioOutput>()> makeOutput = nullptr);
    ~Listener() override;

    void mediaPlayerEventChanged(const tonvale::KWMsgObject& event) override;

    // Runs the main thread until this event has come (null: it did not within
    // half a minute) and takes it and those before it out of `events`.
    std::optional<tonvale::KWMsgObject> waitFor(int32_t message);
    // Runs the main thread for this time, or what waits at this moment.
    void runFor(std::chrono::milliseconds time = std::chrono::milliseconds(0));

    // Opens an address and waits until it is prepared.
    bool prepare(const std::string& address);

    std::shared_ptr<NullOutput::Device> device = std::make_shared<NullOutput::Device>();
    std::vector<tonvale::KWMsgObject> events;
    std::function<void(const tonvale::KWMsgObject&)> onEvent;
    std::unique_ptr<tonvale::KWMediaPlayerProxy> player;

private:
    Listener() = default;
};

std::vector<int32_t> messages(const std::vector<tonvale::KWMsgObject>& events);

} // namespace test
