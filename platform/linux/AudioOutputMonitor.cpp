#include "platform/AudioOutputMonitor.h"

#include <pulse/pulseaudio.h>

#include <string_view>

namespace platform {

namespace {

using Output = AudioOutputMonitor::Output;

// Servers are started again within a second or two, by hand it takes longer.
constexpr pa_usec_t patience = 5 * PA_USEC_PER_SEC;

void forget(pa_operation* operation) {
    if (operation)
        pa_operation_unref(operation);
}

Output outputOf(const pa_sink_info& sink) {
    const auto property = [&](const char* name) {
        const char* const text = pa_proplist_gets(sink.proplist, name);
        return std::string_view(text ? text : "");
    };
    const std::string_view bus = property(PA_PROP_DEVICE_BUS);
    if (bus == "bluetooth" || property(PA_PROP_DEVICE_API).starts_with("bluez"))
        return Output::Bluetooth;
    const bool isBuiltIn = bus == "pci" || bus == "platform";
    if (!isBuiltIn)
        return Output::Other;
    if (!sink.active_port)
        return Output::Speaker;
    const std::string_view port(sink.active_port->name);
    const auto named = [&](std::string_view part) { return port.find(part) != std::string_view::npos; };
    const uint32_t type = sink.active_port->type;
    if (type == PA_DEVICE_PORT_TYPE_HEADPHONES || type == PA_DEVICE_PORT_TYPE_HEADSET || named("headphone"))
        return Output::Headphones;
    if (type == PA_DEVICE_PORT_TYPE_SPEAKER || named("speaker") || named("lineout"))
        return Output::Speaker;
    return Output::Other;
}

} // namespace

// Its callbacks run on the loop's own thread and only ask or post.
class AudioOutputMonitor::Server {
public:
    explicit Server(AudioOutputMonitor& monitor) : monitor_(monitor), loop_(pa_threaded_mainloop_new()) {
        pa_threaded_mainloop_set_name(loop_, "sound-outputs");
        connect();
        pa_threaded_mainloop_start(loop_);
    }

    ~Server() {
        pa_threaded_mainloop_stop(loop_);
        pa_context_set_state_callback(context_, nullptr, nullptr);
        pa_context_disconnect(context_);
        pa_context_unref(context_);
        pa_threaded_mainloop_free(loop_);
    }

private:
    void connect() {
        context_ = pa_context_new(pa_threaded_mainloop_get_api(loop_), "Pelora");
        pa_context_set_state_callback(
            context_, [](pa_context*, void* self) { static_cast<Server*>(self)->stateChanged(); }, this);
        pa_context_set_subscribe_callback(
            context_,
            [](pa_context*, pa_subscription_event_type_t, uint32_t, void* self) {
                static_cast<Server*>(self)->ask();
            },
            this);
        pa_context_connect(context_, nullptr, PA_CONTEXT_NOFLAGS, nullptr);
    }

    void stateChanged() {
        const pa_context_state_t state = pa_context_get_state(context_);
        if (state == PA_CONTEXT_READY) {
            constexpr auto events =
                pa_subscription_mask_t(PA_SUBSCRIPTION_MASK_SERVER | PA_SUBSCRIPTION_MASK_SINK);
            forget(pa_context_subscribe(context_, events, nullptr, nullptr));
            ask();
        } else if (state == PA_CONTEXT_FAILED) {
            // No server, or no longer: nothing tells when there is one.
            pa_context_rttime_new(
                context_, pa_rtclock_now() + patience,
                [](pa_mainloop_api* api, pa_time_event* event, const timeval*, void* self) {
                    api->time_free(event);
                    auto* const server = static_cast<Server*>(self);
                    pa_context_unref(server->context_);
                    server->connect();
                },
                this);
        }
    }

    void ask() {
        forget(pa_context_get_server_info(
            context_,
            [](pa_context* context, const pa_server_info* info, void* self) {
                if (info && info->default_sink_name)
                    forget(pa_context_get_sink_info_by_name(
                        context, info->default_sink_name,
                        [](pa_context*, const pa_sink_info* sink, int end, void* receiver) {
                            if (!end && sink)
                                static_cast<Server*>(receiver)->tell(outputOf(*sink));
                        },
                        self));
            },
            this));
    }

    void tell(Output output) {
        QMetaObject::invokeMethod(
            &monitor_, [&monitor = monitor_, output] { emit monitor.outputChanged(output); },
            Qt::QueuedConnection);
    }

    AudioOutputMonitor& monitor_;
    pa_threaded_mainloop* const loop_;
    pa_context* context_ = nullptr;
};

AudioOutputMonitor::AudioOutputMonitor(QObject* parent)
    : QObject(parent), server_(std::make_unique<Server>(*this)) {}

AudioOutputMonitor::~AudioOutputMonitor() = default;

} // namespace platform
