// processor-share PROGRAM LINK: the client's share of one processor, its page
// engine's processes included, with an idle page, while the linked song plays,
// and while it plays with the window hidden. Needs a service that has the song:
//   build/release/service/pelora-service 8001 &
//   export PELORA_SERVICE=http://127.0.0.1:8001 client=build/release/client/PeloraMac
//   tests/support/desktop build/release/bench/playing/processor-share $client pelora://song/1003
#include "../ProcessTree.h"

#include <X11/Xlib.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

extern char** environ;

using namespace std::chrono_literals;

namespace {

pid_t start(std::initializer_list<const char*> command) {
    std::vector<char*> arguments;
    for (const char* const argument : command)
        arguments.push_back(const_cast<char*>(argument));
    arguments.push_back(nullptr);
    pid_t process = 0;
    return posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) == 0 ? process
                                                                                                  : 0;
}

// Of a process and all that it started.
long clockTicks(pid_t root) {
    long ticks = 0;
    for (const pid_t process : processTree(root)) {
        std::string status;
        std::getline(std::ifstream("/proc/" + std::to_string(process) + "/stat"), status);
        long user = 0, system = 0;
        if (const auto name = status.rfind(')'); name != std::string::npos)
            std::sscanf(status.c_str() + name + 2, "%*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %ld %ld",
                        &user, &system);
        ticks += user + system;
    }
    return ticks;
}

void measure(const char* what, pid_t client) {
    constexpr auto time = 15s;
    std::this_thread::sleep_for(4s); // what happens once is over
    const long before = clockTicks(client);
    std::this_thread::sleep_for(time);
    std::printf("%-24s %5.1f %%\n", what,
                100.0 * double(clockTicks(client) - before) / double(sysconf(_SC_CLK_TCK)) / time.count());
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
    const pid_t client = display && argc == 3 ? start({argv[1]}) : 0;
    if (!client)
        return 2;
    measure("idle page", client);
    waitpid(start({argv[1], argv[2]}), nullptr, 0); // hands the link over
    measure("playing", client);
    hideWindows(display);
    measure("playing, window hidden", client);
    kill(client, SIGTERM);
    waitpid(client, nullptr, 0);
    XCloseDisplay(display);
}
