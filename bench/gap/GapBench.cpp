// The silence between two songs, heard at the sound server, beside the players installed, in the same run:
//
//   tests/support/desktop bench_gap [rounds]
//
// Each song is a tone of three seconds, which no player may cut: what is silent between
// the first and the last of it is the gap. The median and the longest of the rounds are told.
#include "Listener.h"
#include "Player.h"
#include "Recorder.h"
#include "SampleFiles.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <utility>

namespace {

using namespace tonvale;
using Songs = std::array<std::string, 2>;

// Turns a count of recorded frames into time: 441 silent frames make 10 ms.
constexpr double rate = 44100;

// Plays as the client does: the end of a song opens the next.
void playHere(const Songs& songs) {
    // Made at the first call and kept for the rest of the run, so both songs and the later rounds
    // go through the same listener and player.
    static const auto listener = test::Listener::make(makePulseOutput);
    for (const std::string& song : songs) {
        if (!listener->prepare(song))
            std::exit(1);
        listener->player->start();
        // Stopping before the song has completed would cut its tone, and the cut would be measured
        // as part of the gap.
        listener->waitFor(player_message::completed);
        listener->player->stop();
    }
}

// The shell's own lookup answers with exit status 0 when it finds the program. The output is
// thrown away, since the status is enough.
bool isInstalled(const std::string& program) {
    return std::system(("command -v " + program + " >/dev/null").c_str()) == 0;
}

// Builds a player from the three pieces of a shell line around the two quoted paths. The pieces
// are captured by copy, because the strings passed in are gone by the time the player runs. The
// call returns when the shell does, so the command must end by itself.
auto command(const std::string& before, const std::string& between, const std::string& after) {
    return [=](const Songs& songs) {
        std::system((before + " '" + songs[0] + "' " + between + " '" + songs[1] + "' " + after).c_str());
    };
}

double gapInMilliseconds(const std::function<void(const Songs&)>& play, const Songs& songs) {
    // Recording begins before the player starts and is finished after it returns, so the start-up
    // of a player is recorded too. The search for the first loud frame skips that part.
    test::Recorder recorder;
    play(songs);
    const auto played = recorder.finish();
    // Looks at the first channel alone. Near its zero crossings the tone itself may fall below the
    // limit, but such runs last a moment and lose to a real gap in the maximum below.
    const auto isLoud = [](const test::StereoFrame& frame) { return std::abs(frame[0]) > 300; };
    const auto first = std::ranges::find_if(played, isLoud);
    size_t silent = 0, longest = 0, waiting = 0;
    // If nothing loud was recorded, first equals the end, the loop does not run and the result is
    // 0.
    for (auto frame = first; frame != played.end(); ++frame) {
        if (!isLoud(*frame)) {
            ++waiting;
            continue;
        }
        // A quiet run counts only once a loud frame follows it. Three quiet frames between loud
        // ones count as 3, while five after the last loud one stay in waiting and are dropped.
        silent = std::exchange(waiting, 0);
        longest = std::max(longest, silent);
    }
    return double(longest) * 1000 / rate;
}

} // namespace

int main(int count, char** arguments) {
    const int rounds = count > 1 ? std::atoi(arguments[1]) : 9;
    // The space at the end lets further options be appended, as the m4a and 48 kHz songs do.
    const std::string tone = "-af 'aeval=0.3*sin(2*PI*1000*t):c=same' ";
    const std::pair<const char*, Songs> pairs[] = {
        {"wav", {test::soundFile("a.wav", tone, 3), test::soundFile("b.wav", tone, 3)}},
        {"mp3", {test::soundFile("a.mp3", tone, 3), test::soundFile("b.mp3", tone, 3)}},
        {"flac", {test::soundFile("a.flac", tone, 3), test::soundFile("b.flac", tone, 3)}},
        {"m4a",
         {test::soundFile("a.m4a", tone + "-c:a aac", 3), test::soundFile("b.m4a", tone + "-c:a aac", 3)}},
        {"44.1 to 48 kHz", {test::soundFile("a.wav"), test::soundFile("c.wav", tone + "-ar 48000", 3)}},
    };
    // With -autoexit the program leaves when its song ends, which the command needs in order to go
    // on. It is started once for each song, so its second start falls into the gap.
    const std::string ffplay = "ffplay -v quiet -nodisp -autoexit";
    // The timeout ends the program after 12 seconds, which leaves room for two songs of three
    // seconds and its own start. Without an end the recording could not be finished.
    const std::string strawberry = "timeout -s TERM 12 strawberry --play --load";
    const std::pair<const char*, std::function<void(const Songs&)>> players[] = {
        {"mpg123", command("mpg123 -q -o pulse", "", "")},
        {"audacious", command("audacious -H -q", "", "2>/dev/null")},
        {"strawberry", command(strawberry, "", ">/dev/null 2>&1")},
        {"mpv", command("mpv --no-video --ao=pulse --really-quiet", "", "")},
        {"ffplay", command(ffplay, "2>/dev/null; " + ffplay, "2>/dev/null")}, // twice
    };
    const auto measure = [&](const char* kind, const char* name, const auto& play, const Songs& songs) {
        std::vector<double> gaps;
        for (int round = 0; round < rounds; ++round)
            gaps.push_back(gapInMilliseconds(play, songs));
        // Sorted in full because two places are read: the middle and the last. Of nine gaps these
        // are the fifth and the ninth.
        std::ranges::sort(gaps);
        std::printf("%-16s %-13s %6.1f ms, at most %6.1f ms\n", kind, name, gaps[gaps.size() / 2],
                    gaps.back());
        // A row takes several songs' time to measure, so it is shown at once even when the output
        // goes to a pipe.
        std::fflush(stdout);
    };
    for (const auto& [kind, songs] : pairs) {
        measure(kind, "Tonvale", playHere, songs);
        // Players that are not installed are left out without a message, and mpg123 is measured
        // with the mp3 pair alone.
        for (const auto& [name, play] : players)
            if (isInstalled(name) && (std::string(name) != "mpg123" || std::string(kind) == "mp3"))
                measure(kind, name, play, songs);
    }
}
