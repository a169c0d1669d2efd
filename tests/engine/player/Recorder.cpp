#include "Recorder.h"

#include <chrono>
#include <csignal>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace test {

using namespace std::chrono_literals;

Recorder::Recorder() : file_(scratchFolder() / "recording.raw") {
    writeFile(file_, "");
    process_ = fork();
    if (process_ == 0) {
        // At its ease, it would get sound that the server may still change.
        execlp("parec", "parec", "-d", "test.monitor", "--format=s16le", "--rate=44100", "--channels=2",
               "--latency-msec=20", file_.c_str(), nullptr);
        _exit(127);
    }
    // The sleeping server plays two seconds of silence first.
    for (int i = 0; i < 3000 && readFile(file_).empty(); ++i)
        std::this_thread::sleep_for(10ms);
}

std::vector<StereoFrame> Recorder::finish() {
    std::this_thread::sleep_for(200ms); // the server's own delay
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
    return framesOf(readFile(file_));
}

} // namespace test
