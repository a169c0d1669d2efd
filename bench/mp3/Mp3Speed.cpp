// mp3-speed FILE [ROUNDS]: decodes an MP3 file with our decoder, ffmpeg's in fixed
// point and mpg123, in turn and on one core, and prints how many times faster than
// real time each is. Only time in user mode counts. A song to try:
//     ffmpeg -f lavfi -i "anoisesrc=d=600:c=brown:r=44100" -ac 2 -b:a 128k long.mp3
#include "CodecGetters.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <iterator>
#include <sched.h>
#include <string>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

// Returns the seconds of sound.
double decode(std::vector<uint8_t>& song) {
    tonvale::KWAudioCodecAPI table;
    void* handle = nullptr;
    if (tonvale::kwGetMP3DecAPI(&table) != 0 || table.Init(&handle) != 0)
        return 0;
    tonvale::KWBuffer input{static_cast<int32_t>(song.size()), song.data()};
    table.SetInputData(handle, &input);
    std::vector<uint8_t> sound(4608);
    double seconds = 0;
    for (;;) {
        tonvale::KWBuffer output{static_cast<int32_t>(sound.size()), sound.data()};
        tonvale::KWAudioFormat format;
        const int32_t result = table.GetOutputData(handle, &output, &format);
        if (result == tonvale::codec_result::needMoreInput)
            break;
        if (result == tonvale::codec_result::ok)
            seconds += output.size / 2.0 / format.channels / format.sampleRate;
    }
    table.Uninit(handle);
    return seconds;
}

// User time of a process of its own.
double timed(const std::function<void()>& work) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        _exit(0);
    }
    int status = 0;
    rusage usage{};
    wait4(child, &status, 0, &usage);
    if (status != 0)
        std::fprintf(stderr, "a decoder failed\n");
    return static_cast<double>(usage.ru_utime.tv_sec) + static_cast<double>(usage.ru_utime.tv_usec) / 1e6;
}

} // namespace

int main(int count, char** arguments) {
    if (count < 2) {
        std::fprintf(stderr, "mp3-speed FILE [ROUNDS]\n");
        return 2;
    }
    const char* file = arguments[1];
    const int rounds = count > 2 ? std::max(1, std::atoi(arguments[2])) : 7;
    std::ifstream stream(file, std::ios::binary);
    std::vector<uint8_t> song{std::istreambuf_iterator<char>(stream), {}};

    cpu_set_t core;
    CPU_ZERO(&core);
    CPU_SET(sched_getcpu(), &core);
    sched_setaffinity(0, sizeof core, &core);

    struct Decoder {
        const char* name;
        std::function<void()> run;
        std::vector<double> times;
    };
    Decoder decoders[] = {
        {"tonvale", [&] { decode(song); }, {}},
        {"ffmpeg -c:a mp3",
         [&] {
             execlp("ffmpeg", "ffmpeg", "-v", "error", "-nostdin", "-threads", "1", "-c:a", "mp3", "-i", file,
                    "-f", "null", "-", nullptr);
             _exit(1);
         },
         {}},
        {"mpg123",
         [&] {
             execlp("mpg123", "mpg123", "-q", "-t", file, nullptr);
             _exit(1);
         },
         {}},
    };
    const double seconds = decode(song);
    for (int round = 0; round < rounds; ++round) {
        for (Decoder& decoder : decoders)
            decoder.times.push_back(timed(decoder.run));
    }
    for (Decoder& decoder : decoders) {
        std::ranges::sort(decoder.times);
        const double median = decoder.times[decoder.times.size() / 2];
        std::printf("%-16s %6.0f times real time (best %.0f)\n", decoder.name, seconds / median,
                    seconds / decoder.times.front());
    }
}
