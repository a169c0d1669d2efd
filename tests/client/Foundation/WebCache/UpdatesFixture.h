#pragma once

#include "CacheFixture.h"

#include "platform/UserDefaults.h"

using service::packages::Files;

// A cache beside a service that publishes packages for it.
class Updates : public CacheFixture {
protected:
    Updates() {
        settings.appKey = u"20000001"_s;
        serve(QString::fromStdString(service.baseUrl()) + u'/');
        packages().setVersion("2000");
    }

    void serve(const QString& base) {
        settings.configPrefix = base + u"biduzuvu/5/gustline/"_s;
        settings.customsPrefix = base + u"appconfig/"_s;
        settings.zipPrefix = settings.zipPreviewPrefix = base;
    }
    service::WebPackages& packages() { return service.packages(); }
    void publish(const std::string& name, int seq, const Files& files, unsigned flag = 5,
                 const std::string& version = "1.0") {
        packages().publish(name, {seq, version, "//h.example/" + name + '/', files, flag});
    }
    // One update from start to end, with all packages that it brings.
    void update() {
        settle(); // an update that is under way is enough
        plinth->forceUpdate();
        settle();
    }
    // Until nothing is under way.
    void settle() {
        EXPECT_TRUE(QTest::qWaitFor([&] { return plinth->operations().isIdle(); }, 20'000));
    }
    static void makeRepairDue() { // the last was long ago
        platform::UserDefaults::standard().setValue(u"QJZ_DateMark_PackageReinstall"_s, 1.);
    }
    // "1/0-2000", "app-7.zip"
    std::vector<std::string> asked() {
        std::vector<std::string> found;
        for (const auto& request : service.requests()) {
            const QString path = QString::fromStdString(request.target);
            const QStringList parts = path.split(u'/');
            found.push_back((path.endsWith(".json") && path.contains("gustline") ? parts[4] + u'/' + parts[5]
                                                                                 : parts.last())
                                .toStdString());
        }
        service.clearRequests();
        // The first documents come at once, in any order; then the optional apps' and packages.
        std::ranges::stable_sort(found, {}, [](const std::string& name) {
            return name.find('/') == std::string::npos || name[0] == '6' ? "9" : name;
        });
        return found;
    }
    QByteArray page(const char* path) {
        return get(u"https://h.example/"_s + QString::fromUtf8(path)).value_or("none");
    }
    quint64 installedSeq(const char* name) {
        const auto app = plinth->store().app(QString::fromUtf8(name));
        return app ? app->installedSeq : 0;
    }

    service::DevelopmentService service;
};
