// What playing costs, beside ffmpeg decoding the same song in the same run:
//
//   bench_player song.mp3 [more ...]
//
// The device takes samples as fast as they come. Medians of the rounds count.
#include "Listener.h"
#include "tonvale/CKWAudioEffectManager.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sys/resource.h>

namespace {

using namespace tonvale;
using test::Listener;

// Runs the measurement one after the other and puts only the middle value in its place; with 15
// rounds that is index 7. At least one round is needed.
template <class Measure>
double median(int rounds, Measure measure) {
    std::vector<double> values;
    for (int i = 0; i < rounds; ++i)
        values.push_back(measure());
    std::ranges::nth_element(values, values.begin() + rounds / 2);
    return values[size_t(rounds / 2)];
}

// Adds user and system time. For RUSAGE_SELF this covers the threads of the process together; for
// RUSAGE_CHILDREN it covers children that have ended and been waited for.
double processorSeconds(int who) {
    rusage usage{};
    getrusage(who, &usage);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

double residentMegabytes() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        // The line gives kilobytes. Six characters skip the label, atof passes over the blanks and
        // stops at the unit, so 51200 kB become 50.
        if (line.starts_with("VmRSS:"))
            return std::atof(line.c_str() + 6) / 1024;
    }
    return 0;
}

[[noreturn]] void fail(const char* what) {
    std::fprintf(stderr, "%s\n", what);
    std::exit(1);
}

// Milliseconds from playWithUrl() until the device gets the first sound.
double openToSound(const std::string& song) {
    const auto listener = Listener::make();
    listener->device->keeps = false;
    // Started once the listener exists, so making it is not counted, while opening the song is.
    const auto begin = std::chrono::steady_clock::now();
    if (!listener->prepare(song))
        fail("cannot play the song");
    listener->player->start();
    if (!listener->waitFor(player_message::playing))
        fail("the song does not begin");
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
}

// Processor seconds for a minute of the song.
double playMinute(const std::string& song) {
    const auto listener = Listener::make();
    auto& device = *listener->device;
    device.keeps = false;
    device.patient = true;
    device.speed = 1e6;
    device.burst = 4410;
    // Read before the song is prepared, so opening it counts as part of the cost, but making the
    // listener does not.
    const double before = processorSeconds(RUSAGE_SELF);
    if (!listener->prepare(song))
        fail("cannot play the song");
    // The duration is in milliseconds and is asked for after preparing: 180,000 are 3 minutes. If
    // such a song costs 0.9 seconds of processor time, the result is 0.3.
    const double minutes = double(listener->player->duration().value) / 60000;
    listener->player->start();
    if (!listener->waitFor(player_message::completed))
        fail("the song does not end");
    return (processorSeconds(RUSAGE_SELF) - before) / minutes;
}

double decodeMinute(const std::string& song, double minutes) {
    // Returns what one ffmpeg run adds to the children's processor time. std::system waits for the
    // shell, and the shell for ffmpeg, so the time is complete when it is read again.
    const auto run = [&](const char* length) {
        const double before = processorSeconds(RUSAGE_CHILDREN);
        const std::string command =
            "ffmpeg -v error -nostdin -threads 1 " + std::string(length) + " -i '" + song + "' -f null -";
        if (std::system(command.c_str()) != 0)
            fail("ffmpeg cannot decode the song");
        return processorSeconds(RUSAGE_CHILDREN) - before;
    };
    // The second run decodes a twentieth of a second and costs little more than starting up. With
    // 1.3 seconds for the full song, 0.1 for the short run and 3 minutes, the result is 0.4.
    return (run("") - run("-t 0.05")) / minutes; // without the program's own start
}

void switchEffects(bool on) {
    struct Setting {
        const EffectUuid& id;
        std::vector<int32_t> parameter;
        int16_t value;
    };
    // Each entry holds the effect, the words that name the parameter, and its value. The
    // equalizer's take two words, the second being the band, and are added below for bands 0 to 9.
    std::vector<Setting> settings = {{REVERB_AUX_UUID_, {0}, 1},
                                     {BASSBOOST_UUID_, {1}, 500},
                                     {TREBLEBOOST_UUID_, {1}, 500},
                                     {VIRTUALIZER_UUID_, {1}, 500}};
    for (int32_t band = 0; band < 10; ++band)
        settings.push_back({EQUALIZER_UUID_, {2, band}, 300});
    for (const Setting& setting : settings) {
        auto& effect = *CKWAudioEffectManager::Instance().QueryAudioEffect(setting.id);
        // Sizes are in bytes: one word is 4, the equalizer's two are 8, and the 16-bit value is 2.
        effect.SetParameters(setting.parameter.data(), uint32_t(setting.parameter.size() * 4), &setting.value,
                             2);
        // Parameters are set before an effect is enabled, so it does not start with other values.
        // Switching off sets them once more, then disables.
        on ? effect.Enable() : effect.Disable();
    }
}

double memoryWhilePlaying(const std::string& song) {
    // Read before the listener is made, so what the listener, the player and the opened song need
    // is included in the difference.
    const double floor = residentMegabytes();
    const auto listener = Listener::make();
    listener->device->keeps = false;
    if (!listener->prepare(song))
        fail("cannot play the song");
    listener->player->start();
    // Lets the song play for a second so that its buffers are in use. The listener is still alive
    // when the memory is read again.
    listener->runFor(std::chrono::seconds(1));
    return residentMegabytes() - floor;
}

// The length that decodeMinute needs, as ffmpeg's run does not give it. The 1 for a song that
// cannot be prepared keeps the division there defined.
double minutesOf(const std::string& song) {
    const auto listener = Listener::make();
    return listener->prepare(song) ? double(listener->player->duration().value) / 60000 : 1;
}

} // namespace

int main(int count, char** arguments) {
    for (int i = 1; i < count; ++i) {
        const std::string song = arguments[i];
        std::printf("%s\n", song.c_str());
        // Measured before the song's other figures, because memory that their runs leave resident
        // would raise the floor.
        std::printf("  memory while playing   %6.1f MB above the floor\n", memoryWhilePlaying(song));
        std::printf("  open to first sound    %6.1f ms\n", median(15, [&] { return openToSound(song); }));
        const double minutes = minutesOf(song);
        const double reference = median(7, [&] { return decodeMinute(song, minutes); });
        const double plain = median(7, [&] { return playMinute(song); });
        switchEffects(true);
        const double effects = median(7, [&] { return playMinute(song); });
        // The effects belong to one shared manager, not to a player, so they would stay on for the
        // next song's plain figures.
        switchEffects(false);
        // The ratio compares playing without effects to ffmpeg's decoding; below 1 playing is the
        // cheaper. With 300 ms against 400 it is 0.75.
        std::printf(
            "  processor for a minute %6.0f ms; all effects %.0f ms; ffmpeg decodes it in %.0f ms (x %.2f)\n",
            plain * 1000, effects * 1000, reference * 1000, plain / reference);
    }
}
