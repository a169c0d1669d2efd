// first-paint [-n RUNS] PROGRAM [ARGUMENT...]: milliseconds from starting the
// program until the empty screen shows its first window, and its resident memory
// then. Run it on a desktop of its own: tests/support/desktop build/release/bench/startup/first-paint ...
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <vector>

extern char** environ;

namespace {

bool anythingPainted(Display* display) {
    const Window root = DefaultRootWindow(display);
    const int width = DisplayWidth(display, DefaultScreen(display));
    const int height = DisplayHeight(display, DefaultScreen(display));
    // One line through the middle and one near the top meet every window.
    for (const int y : {height / 8, height / 2}) {
        XImage* const line =
            XGetImage(display, root, 0, y, static_cast<unsigned>(width), 1, AllPlanes, ZPixmap);
        const bool painted =
            std::any_of(line->data, line->data + line->bytes_per_line, [](char c) { return c != 0; });
        XDestroyImage(line);
        if (painted)
            return true;
    }
    return false;
}

long residentKiB(pid_t process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmRSS:"))
            return std::strtol(line.c_str() + 6, nullptr, 10);
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    int runs = 11, program = 1;
    if (argc > 2 && std::strcmp(argv[1], "-n") == 0)
        runs = std::atoi(argv[2]), program = 3;
    Display* const display = XOpenDisplay(nullptr);
    if (!display || program >= argc || runs < 1)
        return 2;

    using Clock = std::chrono::steady_clock;
    using Milliseconds = std::chrono::duration<double, std::milli>;
    std::vector<double> times;
    std::vector<long> memory;
    for (int run = 0; run < runs; ++run) {
        while (anythingPainted(display))
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        const auto start = Clock::now();
        pid_t process = 0;
        if (posix_spawnp(&process, argv[program], nullptr, nullptr, argv + program, environ) != 0)
            return 1;
        while (!anythingPainted(display))
            std::this_thread::sleep_for(std::chrono::microseconds(500));
        times.push_back(Milliseconds(Clock::now() - start).count());
        memory.push_back(residentKiB(process));
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
    }
    std::ranges::sort(times);
    std::ranges::sort(memory);
    std::printf("first paint: median %.0f ms, fastest %.0f, slowest %.0f; %ld MiB resident (%d runs)\n",
                times[times.size() / 2], times.front(), times.back(), memory[memory.size() / 2] / 1024, runs);
}
