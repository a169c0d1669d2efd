// pelora-service [PORT]: the development service as a program, until it is told to end.
#include "DevelopmentService.h"
#include "WebPackages.h"

#include <QGuiApplication>
#include <QStandardPaths>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>

int main(int argc, char** argv) {
    // Signals are waited for below; threads started from here on leave them alone.
    sigset_t ending;
    sigemptyset(&ending);
    for (const int number : {SIGINT, SIGTERM, SIGHUP})
        sigaddset(&ending, number);
    pthread_sigmask(SIG_BLOCK, &ending, nullptr);

    qputenv("QT_QPA_PLATFORM", "offscreen"); // pictures need fonts, not a display
    const QGuiApplication application(argc, argv);
    try {
        service::DevelopmentService service(argc > 1 ? std::atoi(argv[1]) : 8001);
        service.packages().publishSite();
        service.keepUsersIn(QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) +
                            "/users.json");
        std::printf("Serving on %s\n", service.baseUrl().c_str());
        std::fflush(stdout);
        int number = 0;
        sigwait(&ending, &number);
    } catch (const std::exception& problem) {
        std::fprintf(stderr, "pelora-service: %s\n", problem.what());
        return 1;
    }
}
