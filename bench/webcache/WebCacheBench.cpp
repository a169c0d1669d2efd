// webcache-bench: how soon a hosted page is painted when it comes from an installed
// package, beside the same page by the network: on loopback, and from a service
// that answers after 300 ms. An empty page shows what of the first one's time is the
// engine's own start. Run it on a desktop of its own:
// tests/support/desktop build/release/bench/webcache/webcache-bench
#include "App/LQShellAdapter.h"
#include "Base/Environment/LQEnvironment.h"
#include "DevelopmentService.h"
#include "Pages/LQWebContainerFactory.h"
#include "WebCache/LQWebPreloadService.h"
#include "WebCache/PlinthSettings.h"
#include "WebPackages.h"
#include "platform/WebEngine.h"

#include <QApplication>
#include <QEventLoop>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>

#include <algorithm>
#include <chrono>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

const service::packages::Files& page() {
    static const service::packages::Files files = [] {
        std::string html = "<!doctype html><title>page</title><link rel=stylesheet href=style.css>";
        service::packages::Files all{{"style.css", "body { background: rgb(1, 2, 3) }"}};
        for (int i = 0; i < 10; ++i) {
            const std::string name = "script" + std::to_string(i) + ".js";
            html += "<script src=" + name + "></script>";
            all[name] = "const text" + std::to_string(i) + " = '" + std::string(50'000, 'x') + "'";
        }
        const std::string body = "<body><script>addEventListener('load', () => requestAnimationFrame(() => "
                                 "setTimeout(() => painted = performance.timeOrigin + performance.now())))"
                                 "</script>";
        all["index.html"] = html + body;
        all["empty.html"] = body;
        return all;
    }();
    return files;
}

double now() { // milliseconds since 1970, as pages count them
    using Milliseconds = std::chrono::duration<double, std::milli>;
    return Milliseconds(std::chrono::system_clock::now().time_since_epoch()).count();
}

void pause() {
    QEventLoop loop;
    QTimer::singleShot(2, &loop, &QEventLoop::quit);
    loop.exec();
}

// When the page that was asked for after `start` stood there.
double paintedAfter(double start) {
    double painted = 0;
    while (painted < start) {
        QEventLoop loop;
        LQWebContainerFactory::sharedInstance().currentWebContainer()->webView()->evaluateJavaScript(
            u"window.painted"_s, [&](const QVariant& value) {
                painted = value.toDouble();
                loop.quit();
            });
        loop.exec();
        pause();
    }
    return painted;
}

void installPage(const QString& folder, const std::string& place) {
    service::packages::Files shipped{
        {"h5-prefixes.gsc", R"({"v":"1","prefixes":{")" + place + R"(":{"*":"bench"}}})"},
        {"h5-apps.gsc", R"({"apps":{"bench":{"v":"1","s":1}}})"}};
    for (const auto& [path, content] : service::packages::package(page(), place))
        shipped["bench/1/" + path] = content;
    const std::string archive = service::packages::zip(shipped);
    QFile file(folder + u"/preload.zip"_s);
    if (file.open(QFile::WriteOnly))
        file.write(archive.data(), qint64(archive.size()));
    file.close();
    PlinthSettings settings;
    settings.rootFolder = folder + u"/cache"_s;
    settings.preloadArchive = file.fileName();
    settings.certificate = QByteArray::fromStdString(service::packages::certificate());
    LQWebPreloadService::setup(settings);
}

// One start: prints the first page's time and that of a later load.
int measure(int argc, char** argv, const std::string& way) {
    service::DevelopmentService service;
    service.server().Get("/bench/(.+)", [](const auto& request, auto& response) {
        const std::string name = request.matches[1];
        response.set_header("Cache-Control", "no-store"); // every load is measured, not the first
        response.set_content(page().at(name), name.ends_with("js")    ? "text/javascript"
                                              : name.ends_with("css") ? "text/css"
                                                                      : "text/html");
    });
    if (way == "slow")
        service.setFault("/bench/", {.delay = std::chrono::milliseconds(300)});
    qputenv("PELORA_SERVICE", QByteArray::fromStdString(service.baseUrl()));
    const QTemporaryDir folder;
    platform::WebEngine::prepare();
    const QApplication application(argc, argv);
    const bool isEmpty = way == "empty";
    const QUrl url(
        QString::fromStdString(service.baseUrl() + (isEmpty ? "/bench/empty.html" : "/bench/index.html")));
    if (isEmpty || way == "package") {
        installPage(folder.path(), service.baseUrl().substr(5) + "/bench/");
        while (!LQWebPreloadService::isResourceInstalled(url)) // as after any but the first start
            pause();
    }
    const double start = now();
    LQShellAdapter::setUp();
    auto& factory = LQWebContainerFactory::sharedInstance();
    const std::unique_ptr<QWidget> window(&factory.contentView());
    window->resize(768, 670);
    window->show();
    factory.selectMenuAction(url, false);
    const double first = paintedAfter(start) - start;
    std::vector<double> later;
    for (int i = 0; i < 9; ++i) {
        const double again = now();
        factory.refresh();
        later.push_back(paintedAfter(again) - again);
    }
    std::ranges::sort(later);
    std::printf("%f %f\n", first, later[later.size() / 2]);
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    if (argc > 1)
        return measure(argc, argv, argv[1]);
    constexpr int starts = 7;
    for (const auto& [way, what] : {std::pair("empty", "installed package, empty page"),
                                    {"package", "installed package"},
                                    {"network", "network, loopback"},
                                    {"slow", "network, answers after 300 ms"}}) {
        std::vector<double> first, later;
        for (int i = 0; i < starts; ++i) {
            QProcess run;
            run.start(QString::fromLocal8Bit(argv[0]), {QString::fromUtf8(way)});
            run.waitForFinished(-1);
            const QList<QByteArray> times = run.readAllStandardOutput().trimmed().split(' ');
            first.push_back(times.value(0).toDouble());
            later.push_back(times.value(1).toDouble());
        }
        std::ranges::sort(first);
        std::ranges::sort(later);
        std::printf("%-32s first page %7.1f ms, a later load %7.1f ms (medians of %d starts)\n", what,
                    first[starts / 2], later[starts / 2], starts);
    }
}
