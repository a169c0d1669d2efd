// first-paint [-n RUNS] [-p] PROGRAM [ARGUMENT...]: milliseconds from starting the
// program until the empty screen shows its first window, or, with -p, a hosted page
// with pictures; and the memory that the program and all it started take then.
// Run it on a desktop of its own: tests/support/desktop build/release/bench/startup/first-paint ...
#include "../ProcessTree.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <spawn.h>
#include <sstream>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <unordered_set>
#include <vector>

extern char** environ;

namespace {

// The pixels of one line of the screen.
std::vector<unsigned long> lineOfScreen(Display* display, int y) {
    const int width = DisplayWidth(display, DefaultScreen(display));
    XImage* const line = XGetImage(display, DefaultRootWindow(display), 0, y, static_cast<unsigned>(width), 1,
                                   AllPlanes, ZPixmap);
    std::vector<unsigned long> pixels;
    for (int x = 0; x < width; ++x)
        pixels.push_back(XGetPixel(line, x, 0));
    XDestroyImage(line);
    return pixels;
}

// One line through the middle and one near the top meet every window.
bool anythingPainted(Display* display) {
    const int height = DisplayHeight(display, DefaultScreen(display));
    return std::ranges::any_of(std::array{height / 8, height / 2}, [&](int y) {
        return std::ranges::any_of(lineOfScreen(display, y), [](unsigned long pixel) { return pixel != 0; });
    });
}

// The shell has some 40 colours there, a row of covers several hundred.
bool picturesPainted(Display* display) {
    const auto line = lineOfScreen(display, DisplayHeight(display, DefaultScreen(display)) / 4);
    return std::unordered_set(line.begin(), line.end()).size() > 150;
}

// What the processes share counts once, and in full, whoever else uses it too.
long memoryKiB(pid_t root) {
    long sum = 0;
    std::map<std::string, long> files; // the most that any process has of each part of a file
    for (const pid_t process : processTree(root)) {
        std::ifstream mappings("/proc/" + std::to_string(process) + "/smaps");
        std::string part;
        long resident = 0;
        for (std::string line; std::getline(mappings, line);) {
            std::istringstream fields(line);
            std::string name, access, offset, device, inode;
            fields >> name >> access;
            if (name.back() != ':') {
                fields >> offset >> device >> inode;
                part = inode == "0" ? "" : device + inode + offset;
            } else if (name == "Rss:") {
                resident = std::stol(access);
            } else if (name == "Pss:" && part.empty()) {
                sum += std::stol(access);
            } else if (name == "Anonymous:" && !part.empty()) { // changed, so the process's own
                sum += std::stol(access);
                files[part] = std::max(files[part], resident - std::stol(access));
            }
        }
    }
    for (const auto& [part, size] : files)
        sum += size;
    return sum;
}

} // namespace

int main(int argc, char** argv) {
    int runs = 11;
    bool page = false;
    for (int option; (option = getopt(argc, argv, "+n:p")) != -1;) {
        if (option == 'n')
            runs = std::atoi(optarg);
        else if (option == 'p')
            page = true;
        else
            return 2;
    }
    Display* const display = XOpenDisplay(nullptr);
    if (!display || optind >= argc || runs < 1)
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
        if (posix_spawnp(&process, argv[optind], nullptr, nullptr, argv + optind, environ) != 0)
            return 1;
        while (!(page ? picturesPainted(display) : anythingPainted(display))) {
            if (Clock::now() - start > std::chrono::seconds(30)) {
                kill(process, SIGTERM);
                std::fputs("first-paint: nothing to be seen after 30 s\n", stderr);
                return 1;
            }
            std::this_thread::sleep_for(std::chrono::microseconds(500));
        }
        times.push_back(Milliseconds(Clock::now() - start).count());
        memory.push_back(memoryKiB(process));
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
    }
    std::ranges::sort(times);
    std::ranges::sort(memory);
    std::printf("%s: median %.0f ms, fastest %.0f, slowest %.0f; %ld MiB (%d runs)\n",
                page ? "first page" : "first paint", times[times.size() / 2], times.front(), times.back(),
                memory[memory.size() / 2] / 1024, runs);
}
