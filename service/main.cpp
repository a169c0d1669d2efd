#include "DevelopmentService.h"
#include "WebPackages.h"

#include <QGuiApplication>
#include <QStandardPaths>

#include <csignal>
#include <cstdio>
#include <cstring>
#include <exception>
#include <spawn.h>
#include <sys/wait.h>

using service::DevelopmentService;

namespace {

constexpr const char* usage = R"(pelora-service [PORT]: the development service, until it is told to end
pelora-service --with COMMAND [ARGUMENT...]: until the command ends, which finds it in PELORA_SERVICE
The port is 8001 unless another is given; with a command, the first from there on that is free.
)";

constexpr int usualPort = 8001;

std::unique_ptr<DevelopmentService> serveOnFreePort() {
    for (int port = usualPort;; ++port) {
        try {
            return std::make_unique<DevelopmentService>(port);
        } catch (const std::runtime_error&) {
            if (port == usualPort + 100)
                throw;
        }
    }
}

// Two services at once would undo each other's changes in one file.
QString accountsFile(int port) {
    const QString name = port == usualPort ? "users.json" : QString("users-%1.json").arg(port);
    return QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) + '/' + name;
}

// Told to end, it has the command end first. The result is as a shell gives it.
int runCommand(char** command, const sigset_t& awaited, const sigset_t& usual) {
    // Inherited: the command would leave all as it is. Here it is awaited all the same.
    signal(SIGQUIT, SIG_IGN);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    // After nohup the page engine's processes would heed the terminal's end all the same.
    const short session = sigismember(&awaited, SIGHUP) ? 0 : POSIX_SPAWN_SETSID;
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | session);
    posix_spawnattr_setsigmask(&attributes, &usual);
    pid_t process = 0;
    if (const int error = posix_spawnp(&process, *command, nullptr, &attributes, command, environ)) {
        std::fprintf(stderr, "pelora-service: %s: %s\n", *command, std::strerror(error));
        return 127;
    }
    int status = 0;
    while (waitpid(process, &status, WNOHANG) == 0) {
        int number = 0;
        sigwait(&awaited, &number);
        if (number != SIGCHLD)
            kill(process, SIGTERM);
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

} // namespace

int main(int argc, char** argv) {
    const std::string_view option = argc > 1 && *argv[1] == '-' ? argv[1] : "";
    char** const command = option == "--with" && argc > 2 ? argv + 2 : nullptr;
    bool isPort = true;
    const int port = argc > 1 ? QByteArray(argv[1]).toUShort(&isPort) : usualPort;
    if (!isPort && !command) {
        const bool isAsked = option == "--help";
        std::fputs(usage, isAsked ? stdout : stderr);
        return isAsked ? 0 : 2;
    }

    // Signals are waited for below; threads started from here on leave them alone.
    sigset_t awaited, usual;
    sigemptyset(&awaited);
    for (const int number : {SIGINT, SIGQUIT, SIGTERM, SIGHUP, SIGCHLD})
        sigaddset(&awaited, number);
    struct sigaction hangup;
    sigaction(SIGHUP, nullptr, &hangup);
    if (hangup.sa_handler == SIG_IGN) // by nohup
        sigdelset(&awaited, SIGHUP);
    pthread_sigmask(SIG_BLOCK, &awaited, &usual);

    // Pictures need fonts, not a display. Not by the environment, which is the command's, too.
    char platform[] = "-platform", offscreen[] = "offscreen";
    char* arguments[] = {argv[0], platform, offscreen, nullptr};
    int count = 3;
    const QGuiApplication application(count, arguments);
    try {
        const auto service = command ? serveOnFreePort() : std::make_unique<DevelopmentService>(port);
        service->packages().publishSite();
        service->keepUsersIn(accountsFile(service->port()));
        std::printf("Serving on %s\n", service->baseUrl().c_str());
        std::fflush(stdout);
        if (command) {
            qputenv("PELORA_SERVICE", service->baseUrl().c_str());
            return runCommand(command, awaited, usual);
        }
        int number = 0;
        sigwait(&awaited, &number);
    } catch (const std::exception& problem) {
        std::fprintf(stderr, "pelora-service: %s\n", problem.what());
        return 1;
    }
}
