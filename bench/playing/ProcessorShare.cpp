// processor-share PLAYER ARGUMENT...: a player's share of one processor, all its
// processes included, with an idle window, while it plays, and while it plays with the
// window hidden; below each the threads that had a part in it. Started a second time,
// with the arguments, the player hands them to the first and plays:
//   build/release/service/pelora-service 8001 &
//   export PELORA_SERVICE=http://127.0.0.1:8001 client=build/release/client/PeloraMac
//   tests/support/desktop build/release/bench/playing/processor-share $client pelora://song/1003
#include "../ProcessTree.h"

#include <X11/Xlib.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <map>
#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

extern char** environ;

using namespace std::chrono_literals;

namespace {

// Null behind the last argument. What it says is nobody's business here.
pid_t start(char** command) {
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t process = 0;
    const bool runs = posix_spawnp(&process, command[0], &actions, nullptr, command, environ) == 0;
    posix_spawn_file_actions_destroy(&actions);
    return runs ? process : 0;
}

struct Thread {
    std::string name; // the process and the thread
    long ticks = 0;   // of processor time
    long wakeUps = 0;
};
using Threads = std::map<pid_t, Thread>;

std::string firstLine(const std::filesystem::path& file) {
    std::string line;
    std::getline(std::ifstream(file), line);
    return line;
}

// Of a process and all that it started.
Threads threadsOf(pid_t root) {
    Threads threads;
    for (const pid_t process : processTree(root)) {
        const std::filesystem::path folder = "/proc/" + std::to_string(process);
        std::error_code gone;
        for (const auto& entry : std::filesystem::directory_iterator(folder / "task", gone)) {
            const std::string status = firstLine(entry.path() / "stat");
            const auto name = status.rfind(')');
            if (name == std::string::npos)
                continue;
            Thread thread{firstLine(folder / "comm") + ' ' + firstLine(entry.path() / "comm")};
            long user = 0, system = 0;
            std::sscanf(status.c_str() + name + 2, "%*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %ld %ld",
                        &user, &system);
            thread.ticks = user + system;
            std::ifstream switches(entry.path() / "status");
            for (std::string word; switches >> word;)
                if (word == "voluntary_ctxt_switches:")
                    switches >> thread.wakeUps;
            threads[std::stoi(entry.path().filename())] = thread;
        }
    }
    return threads;
}

// Precise, unlike the ticks of threads.
double processorSeconds(pid_t root) {
    double seconds = 0;
    for (const pid_t process : processTree(root)) {
        clockid_t clock{};
        timespec time{};
        if (clock_getcpuclockid(process, &clock) == 0 && clock_gettime(clock, &time) == 0)
            seconds += double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    }
    return seconds;
}

void measure(const char* what, pid_t client) {
    constexpr auto time = 15s;
    std::this_thread::sleep_for(4s); // what happens once is over
    const Threads before = threadsOf(client);
    const double start = processorSeconds(client);
    std::this_thread::sleep_for(time);
    std::printf("%-24s %5.2f %%\n", what, 100 * (processorSeconds(client) - start) / time.count());
    for (const auto& [id, thread] : threadsOf(client)) {
        const auto earlier = before.find(id);
        const Thread then = earlier == before.end() ? Thread() : earlier->second;
        const double share = 100.0 * double(thread.ticks - then.ticks) / double(sysconf(_SC_CLK_TCK));
        const double wakeUps = double(thread.wakeUps - then.wakeUps) / time.count();
        if (share > 0 || wakeUps >= 1)
            std::printf("  %-32s %5.2f %% %6.1f wake-ups/s\n", thread.name.c_str(), share / time.count(),
                        wakeUps);
    }
    std::fflush(stdout);
}

void hideWindows(Display* display) {
    Window root = 0, parent = 0, *windows = nullptr;
    unsigned count = 0;
    XQueryTree(display, DefaultRootWindow(display), &root, &parent, &windows, &count);
    for (unsigned i = 0; i < count; ++i)
        XUnmapWindow(display, windows[i]);
    XFree(windows);
    XSync(display, False);
}

} // namespace

int main(int argc, char** argv) {
    Display* const display = XOpenDisplay(nullptr);
    char* alone[] = {argc > 2 ? argv[1] : nullptr, nullptr};
    const pid_t client = display && alone[0] ? start(alone) : 0;
    if (!client)
        return 2;
    measure("idle", client);
    waitpid(start(argv + 1), nullptr, 0);
    measure("playing", client);
    hideWindows(display);
    measure("playing, window hidden", client);
    kill(client, SIGTERM);
    waitpid(client, nullptr, 0);
    XCloseDisplay(display);
}
