/*
 * Feeds a video sink with timed frames and checks which pictures it shows, and when. A fake
 * decoder passes each frame's time on as the picture's time, and a settable sound clock says how
 * far playback has come. The show callback collects the times under a mutex, so that the test can
 * wait for a given number of them.
 */
#include "VideoSink.h"

#include <atomic>
#include <gmock/gmock.h>

namespace {

using namespace tonvale;

// Makes one picture of each input, with the input's time.
KWVideoCodecAPI echoDecoder() {
    struct State {
        int64_t time = 0;
        bool waits = false;
    };
    KWVideoCodecAPI api;
    api.Open = [](void** handle) {
        *handle = new State;
        return 0;
    };
    api.SetInputData = [](void* handle, KWBuffer* input) {
        *static_cast<State*>(handle) = {input->time, true};
        return 0;
    };
    api.Process = [](void* handle, KWVideoBuffer* picture, KWVideoFormat*) {
        State& state = *static_cast<State*>(handle);
        picture->time = state.time;
        // One input gives one picture: the first call after it returns 0 and clears the flag,
        // further calls return -10 until the next input.
        return std::exchange(state.waits, false) ? 0 : -10;
    };
    api.SetParam = [](void*, uint32_t, const void*) { return 0; };
    api.Close = [](void* handle) {
        delete static_cast<State*>(handle);
        return 0;
    };
    return api;
}

TEST(VideoSink, ShowsPicturesWhenTheSoundGetsThereAndLeavesOutLateOnes) {
    std::atomic<int64_t> sound = 500;
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<int64_t> shown;
    VideoSink sink(
        {}, echoDecoder(), [&] { return sound.load(); },
        [&](const KWVideoBuffer& picture, const KWVideoFormat&) {
            EXPECT_GE(sound, picture.time);
            std::lock_guard lock(mutex);
            shown.push_back(picture.time);
            changed.notify_one();
        });
    const auto push = [&](int64_t time) {
        MediaFrame frame;
        frame.kind = MediaFrame::Kind::video;
        frame.timeMs = time;
        sink.push(std::move(frame));
    };
    const auto waitFor = [&](size_t count) {
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, std::chrono::seconds(10), [&] { return shown.size() == count; });
    };
    for (const int64_t time : {300, 450, 500, 540})
        push(time);
    ASSERT_TRUE(waitFor(2)); // 300 is 200 ms late
    sound = 540;
    ASSERT_TRUE(waitFor(3));

    push(9000);   // waits for its time ...
    sink.flush(); // ... until a seek makes it useless
    // The sound has to go back first: at 540 the picture for 100 would be 440 ms late, more than
    // the 200 ms that cost the one for 300 its place.
    sound = 100;
    push(100);
    ASSERT_TRUE(waitFor(4));
    EXPECT_THAT(shown, testing::ElementsAre(450, 500, 540, 100));
}

} // namespace
