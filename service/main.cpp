#include "DevelopmentService.h"
#include "WebPackages.h"

#include <QGuiApplication>
#include <QStandardPaths>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>

namespace {

constexpr const char* usage = R"(pelora-service [PORT]: the development service, until it is told to end
pelora-service --holder [PORT]: says who has the port: nobody, service or another
The port is 8001 unless another is given.
)";

} // namespace

int main(int argc, char** argv) {
    using service::DevelopmentService;
    const std::string_view option = argc > 1 && *argv[1] == '-' ? argv[1] : "";
    const bool asksForHolder = option == "--holder";
    const int portArgument = asksForHolder ? 2 : 1;
    bool isPort = true;
    const int port = argc > portArgument ? QByteArray(argv[portArgument]).toUShort(&isPort) : 8001;
    if (!isPort) {
        const bool isAsked = option == "--help";
        std::fputs(usage, isAsked ? stdout : stderr);
        return isAsked ? 0 : 2;
    }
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
