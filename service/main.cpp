// pelora-service [PORT]: the development service as a program, until it is told to end.
// pelora-service --holder [PORT]: says who has the port: nobody, service or another.
#include "DevelopmentService.h"
#include "WebPackages.h"

#include <QGuiApplication>
#include <QStandardPaths>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>

int main(int argc, char** argv) {
    using service::DevelopmentService;
    const bool asksForHolder = argc > 1 && std::string_view(argv[1]) == "--holder";
    const int portArgument = asksForHolder ? 2 : 1;
    const int port = argc > portArgument ? std::atoi(argv[portArgument]) : 8001;
    if (asksForHolder) {
        constexpr const char* names[] = {"nobody", "service", "another"};
        std::puts(names[int(DevelopmentService::holderOf(port))]);
        return 0;
    }

    // Signals are waited for below; threads started from here on leave them alone.
    sigset_t ending;
    sigemptyset(&ending);
    for (const int number : {SIGINT, SIGTERM, SIGHUP})
        sigaddset(&ending, number);
    pthread_sigmask(SIG_BLOCK, &ending, nullptr);

    qputenv("QT_QPA_PLATFORM", "offscreen"); // pictures need fonts, not a display
    const QGuiApplication application(argc, argv);
    try {
        DevelopmentService service(port);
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
