#include "UpdatesFixture.h"

#include "Statistics/ZKAnalytics.h"
#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "platform/UserDefaults.h"

namespace {

struct Rows : ZKAnalyticsSink {
    void take(const QVariantMap& event) override {
        const std::lock_guard lock(mutex);
        rows[event["table"].toString()] << event;
    }
    std::mutex mutex;
    QMap<QString, QVariantList> rows;
};

class Monitor : public Updates {
protected:
    Monitor() { ZKAnalytics::getInstance().setSink(sink_); }
    ~Monitor() override {
        plinth.reset();
        ZKAnalytics::getInstance().setSink(nullptr);
    }
    // One property of a table's rows since the last look at them.
    QString told(const char* table, const char* name) {
        const std::lock_guard lock(sink_->mutex);
        QStringList values;
        for (const QVariant& row : sink_->rows[QString::fromLatin1(table)]) {
            const QVariantMap all = row.toMap();
            QVariantMap fields = all["dimensions"].toMap();
            fields.insert(all["measures"].toMap());
            values << fields.value(QString::fromLatin1(name)).toString();
        }
        return values.join(u' ');
    }
    void forget() {
        const std::lock_guard lock(sink_->mutex);
        sink_->rows.clear();
    }

private:
    const std::shared_ptr<Rows> sink_ = std::make_shared<Rows>();
};

} // namespace

TEST_F(Monitor, tellsWhatTheCacheDoes) {
    publish("shop", 7, {{"a.js", "a"}, {"b.js", "b"}});
    packages().setSettings(R"({"verifySampleRate":{"shop":1},"monitoredApps":["other","shop"]})");
    start();
    page("shop/a.js"); // a reason to look for news
    settle();
    EXPECT_EQ(told("Config", "name"), "entry pcommon package prefixes customs");
    EXPECT_EQ(told("Config", "updateCount"), "0 0 1 1 0");
    EXPECT_EQ(told("Config", "from"), "2 2 2 2 2");
    EXPECT_EQ(told("PackageApp", "arg") + told("PackageApp", "errorCode"), "shop0");
    EXPECT_GT(told("PackageApp", "updateTime").toDouble(), 0);
    EXPECT_EQ(told("PackageApp", "hasPublishTime"), "0"); // years ago
    EXPECT_EQ(told("PackageQueue", "updateCount") + told("PackageQueue", "successCount"), "11");

    write(root("apps/shop/1.0/b.js"), "changed");
    page("shop/a.js");
    page("shop/b.js");
    write(root("apps/shop/1.0/b.js"), "");
    page("shop/b.js");
    page("shop/c.js");
    EXPECT_EQ(told("PackageAppVisit", "arg"), "shop-7");
    EXPECT_EQ(told("PackageAppVisitAlarm", "arg") + told("PackageAppVisitAlarm", "errorCode"),
              "shop-7 shop-7209 407");
    EXPECT_EQ(told("PackageWarning", "arg") + told("PackageWarning", "errorCode"), "shop410");

    forget();
    platform::UserDefaults::standard().remove(u"PlinthDiurnalOverviewCommitDate"_s);
    for (int i = 0; i < 2; ++i)
        PlinthMonitor::reportDiurnalOverview(plinth->store());
    EXPECT_EQ(told("DiurnalOverview", "installedApps"), "shop-7"); // once a day
    start();
    EXPECT_EQ(told("PackageVerifyCache", "maxCacheSize"), "3"); // of the last run
    plinth->forceUpdate();                                      // the user's own wish isn't counted
    settle();
    EXPECT_EQ(told("Config", "name"), "");

    service.setFault("/biduzuvu/", {.status = 503});
    plinth->store().setReachable(false);
    std::stop_source never;
    EXPECT_TRUE(plinth->updater().update(UpdateTrigger::Active, never.get_token()));
    EXPECT_EQ(told("Config", "arg"), "entry-NoNetwork");
}
