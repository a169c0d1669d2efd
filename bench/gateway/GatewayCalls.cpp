// What signed calls cost the main thread, one after the other and 1,000 at
// once, against the development service on loopback.
#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/LQHTTPManager.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QGuiApplication>
#include <QTimer>

#include <cstdio>
#include <ctime>

namespace {

// This clock counts the calling thread alone, so both readings of a difference must be taken on
// the main thread. Work done on other threads does not show in it.
double threadMilliseconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// The counts and times of one run. Failed calls are missing from answered but are part of the
// times; longestTurn is in milliseconds as well.
struct Result {
    int answered = 0;
    double wall = 0;       // milliseconds
    double mainThread = 0; // milliseconds of processor time
    double longestTurn = 0;
};

// Sends `count` calls, never more than `atOnce` under way.
Result run(int count, int atOnce) {
    Result result;
    QEventLoop loop;
    int sent = 0;
    int finished = 0;
    // Declared before settle and filled after it, because each of the two calls the other.
    std::function<void()> next;
    // Each call that ends starts one more until count are sent, which keeps atOnce under way. With
    // 1,000 of 1,000 handed over at the start, no further one is sent from here.
    const auto settle = [&](bool succeeded) {
        result.answered += succeeded;
        if (++finished == count)
            loop.quit();
        else if (sent < count)
            next();
    };
    next = [&] {
        ++sent;
        // The callbacks hold references to locals of run(), which stays in its event loop until
        // count calls have settled. Each call must therefore settle exactly once, whether it
        // succeeds or fails.
        LQHTTPManager::manager().GET(
            "wexo.nimbara.music.songservice.getsongs", {{"songIds", QVariantList{1001, 1002, 1003}}},
            [&](const QVariant&) { settle(true); }, [&](const LQError&) { settle(false); });
    };

    QElapsedTimer wall;
    QElapsedTimer turn;
    QTimer heart; // beats every millisecond while the main thread is free
    // The time between two beats shows how long the main thread was kept busy. If one stretch of
    // work takes 40 ms, the next beat comes late and records about that much.
    QObject::connect(&heart, &QTimer::timeout, [&] {
        result.longestTurn = std::max(result.longestTurn, double(turn.nsecsElapsed()) / 1e6);
        turn.start();
    });
    heart.start(1);
    turn.start();
    const double before = threadMilliseconds();
    wall.start();
    // This loop does not look at count, so atOnce must not be larger than it.
    for (int i = 0; i < atOnce; ++i)
        next();
    std::printf("  handed over %d in %.2f ms (%.2f ms of processor time)\n", atOnce,
                double(wall.nsecsElapsed()) / 1e6, threadMilliseconds() - before);
    loop.exec();
    result.wall = double(wall.nsecsElapsed()) / 1e6;
    result.mainThread = threadMilliseconds() - before;
    return result;
}

} // namespace

int main(int argc, char** argv) {
    // Qt picks its platform when the application object is made, so this has to come first. No
    // display is needed then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    service::DevelopmentService service;
    VNSDKConfiguration::shareInstance().setGateway(QUrl(QString::fromStdString(service.baseUrl())));
    // The result is dropped; the run is there so that the measured ones do not pay for first-time
    // work.
    run(50, 1); // connections and caches
    for (const int atOnce : {1, 1000}) {
        const Result result = run(1000, atOnce);
        // The processor time is for 1,000 calls, so 250 ms in total are printed as 0.250 ms a
        // call.
        std::printf(
            "%4d at once: %d of 1000 answered in %.0f ms; main thread %.3f ms a call, longest turn %.1f ms\n",
            atOnce, result.answered, result.wall, result.mainThread / 1000, result.longestTurn);
    }
}
