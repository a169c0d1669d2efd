// make-song ID FILE.wav: composes the song with that identifier: a chord
// progression, plucked strings over a soft bass. The same every time.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <random>
#include <vector>

namespace {

constexpr int rate = 44100;
using Track = std::vector<std::array<float, 2>>;

double frequency(int midiNote) {
    return 440.0 * std::pow(2.0, (midiNote - 69) / 12.0);
}

// A string as a delay line whose end is softened at each turn.
void pluck(Track& track, double start, int note, float level, float pan, std::mt19937& random) {
    std::vector<float> string(static_cast<size_t>(rate / frequency(note)));
    std::uniform_real_distribution<float> noise(-1, 1);
    std::ranges::generate(string, [&] { return noise(random); });
    const size_t first = static_cast<size_t>(start * rate);
    size_t at = 0;
    for (size_t i = first; i < std::min(track.size(), first + 3 * rate); ++i) {
        const size_t next = (at + 1) % string.size();
        const float sample = string[at] * level;
        string[at] = 0.498F * (string[at] + string[next]);
        at = next;
        track[i][0] += sample * (1 - pan);
        track[i][1] += sample * pan;
    }
}

void bass(Track& track, double start, double length, int note, float level) {
    const double step = 2 * M_PI * frequency(note) / rate;
    const size_t first = static_cast<size_t>(start * rate), count = static_cast<size_t>(length * rate);
    for (size_t i = 0; i < count && first + i < track.size(); ++i) {
        const double fade = std::min({1.0, i / 2000.0, (count - i) / 4000.0});
        const auto sample =
            static_cast<float>(level * fade * (std::sin(step * i) + 0.3 * std::sin(2 * step * i)));
        track[first + i][0] += sample;
        track[first + i][1] += sample;
    }
}

void writeWav(const char* path, const Track& track) {
    std::ofstream file(path, std::ios::binary);
    const auto put = [&](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i)
            file.put(static_cast<char>(value >> (8 * i)));
    };
    const auto size = static_cast<uint32_t>(track.size() * 4);
    file << "RIFF", put(36 + size, 4), file << "WAVEfmt ", put(16, 4), put(1, 2), put(2, 2);
    put(rate, 4), put(rate * 4, 4), put(4, 2), put(16, 2), file << "data", put(size, 4);
    for (const auto& frame : track) {
        for (const float sample : frame)
            put(static_cast<uint32_t>(std::lround(std::tanh(sample) * 32000)), 2);
    }
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 3)
        return 2;
    const int id = std::atoi(argv[1]);
    std::mt19937 random(static_cast<unsigned>(id));
    constexpr int progressions[4][4] = {{0, 9, 5, 7}, {0, 7, 9, 5}, {9, 5, 0, 7}, {0, 4, 5, 7}};
    constexpr int bars[4] = {24, 28, 32, 36};
    const auto& roots = progressions[random() % 4];
    const int key = 45 + static_cast<int>(random() % 8), count = bars[(id - 1001) % 4];
    constexpr double bar = 2.0;

    Track track(static_cast<size_t>(count * bar * rate));
    for (int i = 0; i < count; ++i) {
        const int root = roots[i % 4], minor = root == 9 || root == 4;
        const int chord[4] = {0, minor ? 3 : 4, 7, 12};
        bass(track, i * bar, bar, key - 12 + root, 0.22F);
        for (int beat = 0; beat < 8; ++beat) {
            if (i < count - 1 || beat == 0)
                pluck(track, i * bar + beat * bar / 8, key + 12 + root + chord[random() % 4], 0.35F,
                      0.3F + 0.4F * static_cast<float>(beat % 2), random);
        }
    }
    writeWav(argv[2], track);
}
