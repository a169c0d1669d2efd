#include "OutputRing.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace {

using namespace tonvale;
using namespace std::chrono_literals;

// It may come at any moment while the output takes the last frames.
TEST(OutputRing, TellsTheEndOfEverySong) {
    const std::atomic<float> volume = 0.5F;
    OutputRing ring(volume);
    std::vector<int16_t> sound(1000 * 2, 1000);
    for (int song = 0; song < 2000; ++song) {
        ring.clear();
        ring.write(sound.data(), 1000);
        ring.release();
        std::atomic<bool> reads = false;
        const std::jthread output([&] {
            std::vector<int16_t> heard(sound.size());
            reads = true;
            ring.read(heard.data(), 1000);
            ring.read(heard.data(), 1000);
        });
        while (!reads)
            std::this_thread::yield();
        const auto end = std::chrono::steady_clock::now() + song * 20ns;
        while (std::chrono::steady_clock::now() < end) {
        }
        ring.endStream();
        while (!ring.isPlayedOut()) {
            const auto deadline = std::chrono::steady_clock::now() + 10s;
            ring.waitForNews(deadline);
            ASSERT_LT(std::chrono::steady_clock::now(), deadline) << "song " << song;
        }
    }
}

} // namespace
