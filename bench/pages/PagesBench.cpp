// pages-bench: how quickly hosted pages appear, answer and change places, in a
// window of their own with the development service on loopback. Run it on a
// desktop of its own: tests/support/desktop build/release/bench/pages/pages-bench
#include "App/LQShellAdapter.h"
#include "Base/Environment/LQEnvironment.h"
#include "DevelopmentService.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Pages/LQWebContainerFactory.h"
#include "Shell/HostedPages.h"
#include "platform/WebEngine.h"

#include <QApplication>
#include <QDateTime>
#include <QEventLoop>
#include <QTimer>

#include <algorithm>
#include <chrono>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

LQWebContainerFactory& factory() {
    return LQWebContainerFactory::sharedInstance();
}

// The system clock is used because its values are subtracted from the page's
// performance.timeOrigin + performance.now(). A steady clock has another starting point and could
// not be compared.
double now() { // milliseconds since 1970, as pages count them
    using Milliseconds = std::chrono::duration<double, std::milli>;
    return Milliseconds(std::chrono::system_clock::now().time_since_epoch()).count();
}

// Makes the asynchronous evaluation look like a plain call: a nested event loop runs until the
// callback has stored the value. The script goes to whichever container is current at that moment.
QVariant run(const QString& script) {
    QEventLoop loop;
    QVariant result;
    factory().currentWebContainer()->webView()->evaluateJavaScript(script, [&](const QVariant& value) {
        result = value;
        loop.quit();
    });
    loop.exec();
    return result;
}

// What the script gives, as soon as it gives anything.
QVariant waitFor(const QString& script) {
    for (;;) {
        // Undefined and null count as no answer yet, while 0 or false would be taken as one. The
        // script is run again on each attempt, so it must bear repetition. There is no time limit.
        if (const QVariant value = run(script); value.isValid() && !value.isNull())
            return value;
        // The pause of 5 ms runs an event loop, so window and pages go on working meanwhile. An
        // answer may be noticed that much late, which is why the scripts note the times
        // themselves.
        QEventLoop loop;
        QTimer::singleShot(5, &loop, &QEventLoop::quit);
        loop.exec();
    }
}

// Takes its own copy to sort, and needs at least one value. With an even number the upper of the
// two middle values is printed, such as index 20 of 40.
void report(const char* what, std::vector<double> times) {
    std::ranges::sort(times);
    std::printf("%-42s median %6.1f ms, fastest %.1f, slowest %.1f (%zu)\n", what, times[times.size() / 2],
                times.front(), times.back(), times.size());
}

void showPage(const QString& identifier) {
    factory().selectMenuAction(HostedPages::page(identifier), false);
}

// When the songs or covers stood there.
double paintedAt() {
    // The script is polled, and window.asked makes it request the frame just once. An animation
    // callback runs before its frame is painted, so the timeout set in it gives a time after that.
    // Until then window.painted is undefined and the polling goes on. Both marks stay with the
    // page, so this serves once for each page.
    return waitFor(u"if (document.querySelector('main.ready') && !window.asked) {"
                   "asked = true; requestAnimationFrame(() => setTimeout(() => "
                   "painted = performance.timeOrigin + performance.now())) }"
                   "window.painted"_s)
        .toDouble();
}

// `send` is a statement that goes to the address `url`.
void measureCommands(const char* what, const QString& send) {
    // The old times are deleted first, or the second measurement on the same page would read those
    // of the first. The script sends 100 commands in turn, each waiting until the page's handler
    // is called with its ticket, 1001 to 1100. It runs on after run() returns, and window.times
    // appears when the last answer is in.
    run(u"delete window.times; (async () => {"
        "const times = []; let answered, ticket = 1000;"
        "LqHybrid._handleSuccessMessageFromNative = header => header.ticket === ticket && answered();"
        "for (let i = 0; i < 100; ++i) {"
        "  const url = 'lqcommand://network/getNetworkStatus?ticket=' + ++ticket, start = performance.now();"
        "  const answer = new Promise(resolve => answered = resolve);"
        "  %1; await answer; times.push(performance.now() - start); }"
        "window.times = times; })()"_s.arg(send));
    std::vector<double> times;
    for (const QVariant& time : waitFor(u"window.times"_s).toList())
        times.push_back(time.toDouble());
    report(what, times);
}

// Goes back and forth between two pages that main() has already loaded, so loading is not part of
// the figures. Each switch gives two: how long the call holds the main thread, and when the page
// has had a frame.
void measureSwitches() {
    std::vector<double> calls, frames;
    for (int turn = 0; turn < 40; ++turn) {
        const QString next = turn % 2 ? u"index"_s : u"toplist"_s;
        const double start = now();
        showPage(next);
        calls.push_back(now() - start);
        // A kept page still has the mark from its last turn, which would be read as an answer at
        // once if it were not deleted.
        run(u"delete window.drawn; requestAnimationFrame(() => setTimeout(() => "
            "window.drawn = performance.timeOrigin + performance.now()))"_s);
        frames.push_back(waitFor(u"window.drawn"_s).toDouble() - start);
    }
    report("switch between kept pages, the call", calls);
    report("switch between kept pages, until it is drawn", frames);
}

} // namespace

int main(int argc, char** argv) {
    const service::DevelopmentService service;
    qputenv("PELORA_SERVICE", QByteArray::fromStdString(service.baseUrl()));
    // Taken after the service is up but before the engine and the application, so the first figure
    // includes the start of those two.
    const double start = now();
    platform::WebEngine::prepare();
    const QApplication application(argc, argv);
    VNSDKConfiguration::shareInstance().setGateway(LQEnvironment::environment().webBaseURL());
    LQShellAdapter::setUp();
    // Takes over the factory's view. Declared after the application, it is destroyed before it, as
    // a widget must not outlive its QApplication.
    const std::unique_ptr<QWidget> window(&factory().contentView());
    window->resize(768, 670);
    window->show();

    showPage(u"index"_s);
    report("from start to the first page's content", {paintedAt() - start});
    const double second = now();
    showPage(u"toplist"_s);
    report("another page's content", {paintedAt() - second});
    // Each command gets a hidden frame of its own, removed 200 ms later. The statement is pasted
    // into the loop of measureCommands, where url is the command's address.
    measureCommands("command by a frame, and its answer",
                    u"const f = document.createElement('iframe'); f.hidden = true; f.src = url;"
                    "document.body.append(f); setTimeout(() => f.remove(), 200)"_s);
    measureCommands("command by a link, and its answer", u"location.href = url"_s);
    measureSwitches();
}
