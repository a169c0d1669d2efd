// How fast the AAC decoder is beside libavcodec's two, in times of real time:
//
//   taskset -c 2 bench_aac song.aac [more.aac ...]
//
// Any file that libavformat opens will do if its sound is AAC in ADTS frames. The
// decoders take turns, so that whatever else the machine does hits them alike; the
// median of the rounds counts. Decoders get the same frames out of memory.

#include "CodecGetters.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <memory>
#include <vector>

namespace {

using Frames = std::vector<std::vector<uint8_t>>;

// The libav free functions take the address of a pointer so that they can null it. Each overload
// gets its pointer by value, so that address is at hand, and the unique_ptr's own copy no longer
// matters by then.
struct Free {
    void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
    void operator()(AVFormatContext* context) const { avformat_close_input(&context); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};
using Packet = std::unique_ptr<AVPacket, Free>;

[[noreturn]] void fail(const char* what) {
    std::fprintf(stderr, "%s\n", what);
    std::exit(1);
}

Frames readFrames(const char* path) {
    AVFormatContext* opened = nullptr;
    // With a null pointer given, the call allocates the context itself, and on failure it leaves
    // nothing to free. That is why the owning pointer is made only after this check.
    if (avformat_open_input(&opened, path, nullptr, nullptr) < 0)
        fail("cannot open the file");
    const std::unique_ptr<AVFormatContext, Free> file(opened);
    const Packet packet(av_packet_alloc());
    Frames frames;
    while (av_read_frame(file.get(), packet.get()) >= 0) {
        // The packet's bytes belong to the packet and go with the unref below, so each frame is
        // copied. The timed decoders then work from memory, without disk or demuxer.
        frames.emplace_back(packet->data, packet->data + packet->size);
        av_packet_unref(packet.get());
    }
    return frames;
}

// Each returns the seconds of sound.

double decodeWithTable(const Frames& frames) {
    tonvale::KWAudioCodecAPI api;
    tonvale::kwGetAACDecAPI(&api);
    void* handle = nullptr;
    api.Init(&handle);
    constexpr uint32_t streamForm = 0x2020002, adts = 1;
    // The parameter goes in by address and is set before the first input, so that the decoder
    // knows the framing when frames arrive.
    api.SetParam(handle, streamForm, &adts);
    std::vector<uint8_t> sound(1 << 16);
    double seconds = 0;
    for (const auto& frame : frames) {
        tonvale::KWBuffer input{static_cast<int32_t>(frame.size()), const_cast<uint8_t*>(frame.data())};
        api.SetInputData(handle, &input);
        // One frame may give no sound, one block or several, so the decoder is drained until it
        // returns something other than 0. Then the next frame goes in.
        for (;;) {
            // The struct is built anew each turn because its size has two meanings: the room
            // available before the call, and the bytes written after it.
            tonvale::KWBuffer output{static_cast<int32_t>(sound.size()), sound.data()};
            tonvale::KWAudioFormat format;
            if (api.GetOutputData(handle, &output, &format) != 0)
                break;
            // Two bytes make a sample. For example, 4096 bytes in stereo at 44100 Hz are 2048
            // samples, 1024 for each channel, or about 0.023 seconds.
            seconds += output.size / 2.0 / format.channels / format.sampleRate;
        }
    }
    api.Uninit(handle);
    return seconds;
}

double decodeWithLibrary(const char* decoder, const Frames& frames) {
    const AVCodec* codec = avcodec_find_decoder_by_name(decoder);
    const std::unique_ptr<AVCodecContext, Free> context(avcodec_alloc_context3(codec));
    // The codec is tested first, so a name unknown to this build of libavcodec ends the program
    // before avcodec_open2 is reached. The allocation above accepts a null codec.
    if (!codec || avcodec_open2(context.get(), codec, nullptr) < 0)
        fail("the library lacks a decoder");
    const std::unique_ptr<AVFrame, Free> frame(av_frame_alloc());
    const Packet packet(av_packet_alloc());
    double seconds = 0;
    for (const auto& bytes : frames) {
        // The packet merely points at the bytes in the frame list and has no reference-counted
        // buffer, so freeing or reusing it does not touch them.
        packet->data = const_cast<uint8_t*>(bytes.data());
        packet->size = static_cast<int>(bytes.size());
        // A frame that the decoder refuses adds no seconds, so it lowers the speed reported
        // instead of ending the run.
        if (avcodec_send_packet(context.get(), packet.get()) < 0)
            continue;
        // Taking frames until the decoder has no more makes room for the next packet. nb_samples
        // counts samples per channel, so the channel count does not enter here as it does in
        // decodeWithTable.
        while (avcodec_receive_frame(context.get(), frame.get()) >= 0)
            seconds += static_cast<double>(frame->nb_samples) / frame->sample_rate;
    }
    packet->data = nullptr;
    packet->size = 0;
    return seconds;
}

void compare(const char* path) {
    const Frames frames = readFrames(path);
    struct Contender {
        const char* name;
        std::function<double(const Frames&)> decode;
        std::vector<double> speeds;
    };
    // Our decoder must stay first: the printing loop takes the first speed it sees as the one to
    // compare the others with.
    std::vector<Contender> contenders{
        {"ours", decodeWithTable, {}},
        {"aac_fixed", [](const Frames& f) { return decodeWithLibrary("aac_fixed", f); }, {}},
        {"aac (float)", [](const Frames& f) { return decodeWithLibrary("aac", f); }, {}},
    };
    // An odd number, so that the median is a measured value: index 9 / 2 = 4 has four speeds below
    // it and four above.
    constexpr int rounds = 9;
    for (int round = 0; round < rounds; ++round)
        for (Contender& contender : contenders) {
            // The time covers the whole decode function, so opening and closing the decoder count
            // too. Reading the file does not, as that was done before the rounds.
            const auto start = std::chrono::steady_clock::now();
            const double seconds = contender.decode(frames);
            const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
            contender.speeds.push_back(seconds / taken.count());
        }
    std::printf("%s\n", path);
    double ours = 0;
    for (Contender& contender : contenders) {
        // Only the middle element needs its sorted place, so a full sort is not required.
        std::ranges::nth_element(contender.speeds, contender.speeds.begin() + rounds / 2);
        const double speed = contender.speeds[rounds / 2];
        // Zero means not set yet, so the first contender fills it and the rest leave it alone.
        // With ours at 600 and another at 300, the other's line says 2.00; our own line says 1.00.
        ours = ours == 0 ? speed : ours;
        std::printf("  %-12s %6.0f x real time; ours is %.2f times as fast\n", contender.name, speed,
                    ours / speed);
    }
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2)
        fail("usage: bench_aac FILE...");
    // Keeps messages of the libraries out of the table and their printing out of the timed runs.
    av_log_set_level(AV_LOG_QUIET);
    std::for_each(argv + 1, argv + argc, compare);
}
