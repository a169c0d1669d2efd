/*
 * Records of the cache's work become rows of statistics. Each commit() keeps a static table, built
 * at its first call, that declares the measures with their bounds, and then passes it the
 * dimensions and values of one record. The names of the measures stand in both places and have to
 * be spelled alike. withOutcome() gives rows about one subject their common dimensions, and the
 * functions in PlinthMonitor report events for which nothing was measured.
 */
#include "PlinthMonitorInfo.h"

#include "Statistics/MonitorTable.h"
#include "WebCache/PlinthStore.h"
#include "platform/UserDefaults.h"

#include <limits>

using namespace Qt::StringLiterals;

namespace {

const QString module = u"Gustline"_s;

// In milliseconds: a week is 7 * 24 * 60 * 60'000 = 604'800'000.
constexpr double minute = 60'000, week = 7 * 24 * 60 * minute;
constexpr double unbounded = std::numeric_limits<double>::max();

// All names get the same range, from 0 to `max`. A table whose measures differ in their bounds
// adds the others by itself.
std::vector<MonitorTable::Measure> upTo(double max, std::initializer_list<const char*> names) {
    std::vector<MonitorTable::Measure> measures;
    for (const char* name : names)
        measures.push_back({QString::fromLatin1(name), 0, max, 0});
    return measures;
}

QString flag(bool isSet) {
    return isSet ? u"1"_s : u"0"_s;
}

// A success has the errorCode "0" and no errorMsg at all, so the code is what tells the two apart.
// The map is taken by value, as it is extended here.
QVariantMap withOutcome(QVariantMap dimensions, const QString& arg, const std::optional<LQError>& error) {
    dimensions.insert(u"arg"_s, arg);
    dimensions.insert(u"errorCode"_s, QString::number(error ? error->code : 0));
    if (error)
        dimensions.insert(u"errorMsg"_s, error->message);
    return dimensions;
}

double sinceThen(double delay) { // clocks that are far apart tell nothing
    // 300'000, five minutes, stays as it is; -2000 or the length of eight days becomes 0, which
    // commit() takes as "not known".
    return delay > 0 && delay <= week ? delay : 0;
}

} // namespace

void PlinthConfigMonitorInfo::commit() const {
    static const MonitorTable table(module, u"Config"_s,
                                    {{u"updateTime"_s, 0, 10 * minute, 0}, {u"updateCount"_s, 0, 1000, 0}});
    // A failure without a network gets an `arg` of its own, "package-NoNetwork" instead of
    // "package", so that it doesn't mix with failures of the service. A success keeps the plain
    // name, whatever isReachable says.
    table.update(withOutcome({{u"name"_s, name}, {u"from"_s, QString::number(from)}},
                             error && !isReachable ? name + u"-NoNetwork"_s : name, error),
                 {{u"updateTime"_s, updateTime}, {u"updateCount"_s, updateCount}});
}

void PlinthAppUpdateMonitorInfo::commit() const {
    static const MonitorTable table(module, u"PackageApp"_s, [] {
        // The steps of an installation share one bound, while the two delays since publication
        // have their own. The list is built once, together with the table.
        auto measures =
            upTo(10 * minute, {"downloadTime", "unzipTime", "verifyTime", "diskTime", "updateTime"});
        measures.push_back({u"notificationTime"_s, 0, unbounded, 0});
        measures.push_back({u"publishTime"_s, 0, week, 0});
        return measures;
    }());
    // Cut down before the row is made, so that the flag and the values agree. A notificationTime
    // of 1200 with a publishTime of -5 gives hasPublishTime "0" and the values 1200 and 0.
    const double notified = sinceThen(notificationTime), installed = sinceThen(publishTime);
    table.update(withOutcome({{u"appName"_s, appName},
                              {u"seq"_s, QString::number(seq)},
                              {u"hasPublishTime"_s, flag(notified > 0 && installed > 0)},
                              {u"online"_s, flag(online)},
                              {u"networkSupport"_s, flag(false)},
                              {u"isIncr"_s, flag(isIncr)}},
                             appName, error),
                 {{u"downloadTime"_s, downloadTime},
                  {u"unzipTime"_s, unzipTime},
                  {u"verifyTime"_s, verifyTime},
                  {u"diskTime"_s, diskTime},
                  {u"updateTime"_s, updateTime},
                  {u"notificationTime"_s, notified},
                  {u"publishTime"_s, installed}});
}

// "shop" with seq 12 becomes "shop-12". Visits, alarms and the daily list share this form, so
// their rows can be matched.
static QString visitedApp(const QString& appName, quint64 seq) {
    return u"%1-%2"_s.arg(appName).arg(seq);
}

void PlinthAppVisitMonitorInfo::commit() const {
    static const MonitorTable table(
        module, u"PackageAppVisit"_s,
        upTo(minute, {"time", "matchTime", "readTime", "readAppResTime", "verifyTime"}));
    // The two flags tell a step that didn't take place from one that took time, as both times are
    // 0 by default. No error is passed, so these rows always have the errorCode "0"; failed visits
    // go through reportAppVisit().
    table.update(withOutcome({{u"pkgName"_s, pkgName},
                              {u"hasReadAppResTime"_s, flag(readAppResTime > 0)},
                              {u"hasVerifyTime"_s, flag(verifyTime > 0)}},
                             visitedApp(pkgName, seq), {}),
                 {{u"time"_s, time},
                  {u"matchTime"_s, matchTime},
                  {u"readTime"_s, readTime},
                  {u"readAppResTime"_s, readAppResTime},
                  {u"verifyTime"_s, verifyTime}});
}

void PlinthQueueMonitorInfo::commit() const {
    static const MonitorTable table(module, u"PackageQueue"_s,
                                    upTo(1000, {"cleanCount", "successCleanCount", "deleteCount",
                                                "successDeleteCount", "updateCount", "successCount"}));
    // Only updates count here: a cleanCount of 3 with an updateCount of 0 leaves no row.
    if (updateCount > 0)
        table.update({}, {{u"cleanCount"_s, cleanCount},
                          {u"successCleanCount"_s, successCleanCount},
                          {u"deleteCount"_s, deleteCount},
                          {u"successDeleteCount"_s, successDeleteCount},
                          {u"updateCount"_s, updateCount},
                          {u"successCount"_s, successCount}});
}

void PlinthRecoveryMonitorInfo::commit() const {
    static const MonitorTable table(module, u"PackageRecovery"_s,
                                    upTo(1000, {"reinstallCount", "cleanCount"}));
    // Either count is enough for a row; the one that is 0 is written, too.
    if (reinstallCount + cleanCount > 0)
        table.update({}, {{u"reinstallCount"_s, reinstallCount}, {u"cleanCount"_s, cleanCount}});
}

void PlinthCleanUpMonitorInfo::commit() const {
    static const MonitorTable table(
        module, u"PackageCleanUp"_s,
        upTo(unbounded, {"freeDiskSpace", "installedApps", "targetApps", "accessCount", "accessedAppCount",
                         "ignoredAccessCount"}));
    QVariantMap dimensions;
    // The test is for null, not for empty: a text that was set but has no characters still becomes
    // a dimension, while an untouched field leaves it out.
    if (!cleanCause.isNull())
        dimensions.insert(u"cleanCause"_s, cleanCause);
    if (!expectedApps.isNull())
        dimensions.insert(u"expectedApps"_s, expectedApps);
    table.update(dimensions, {{u"freeDiskSpace"_s, freeDiskSpace},
                              {u"installedApps"_s, installedApps},
                              {u"targetApps"_s, targetApps},
                              {u"accessCount"_s, accessCount},
                              {u"accessedAppCount"_s, accessedAppCount},
                              {u"ignoredAccessCount"_s, ignoredAccessCount}});
}

void PlinthVerifyCacheMonitorInfo::commit() const {
    static const MonitorTable table(module, u"PackageVerifyCache"_s,
                                    upTo(unbounded, {"maxCacheSize", "sumCacheSize"}));
    table.update({}, {{u"maxCacheSize"_s, maxCacheSize}, {u"sumCacheSize"_s, sumCacheSize}});
}

namespace PlinthMonitor {

void reportAppVisit(const QString& appName, quint64 seq, const std::optional<LQError>& error) {
    // A table without measures; its rows consist of dimensions alone.
    static const MonitorTable table(module, u"PackageAppVisitAlarm"_s, {});
    table.update(withOutcome({{u"pkgName"_s, appName}}, visitedApp(appName, seq), error), {});
}

void reportWarning(const QString& warning, const LQError& error) {
    static const MonitorTable table(module, u"PackageWarning"_s, {});
    // The warning itself is the `arg`. An error is always given, so the row always has its
    // message, too.
    table.update(withOutcome({}, warning, error), {});
}

void reportDiurnalOverview(const PlinthStore& store) {
    static const MonitorTable table(u"Plinth"_s, u"DiurnalOverview"_s, {});
    const QString key = u"PlinthDiurnalOverviewCommitDate"_s;
    // By UTC, so the day changes at the same moment in all time zones and a journey doesn't start
    // a new one.
    const QString date = QDateTime::currentDateTimeUtc().date().toString(Qt::ISODate);
    auto& defaults = platform::UserDefaults::standard();
    if (defaults.value(key).toString() == date)
        return;
    // Set before the apps are looked at: the day is done even when none is installed and the row's
    // list is empty.
    defaults.setValue(key, date);
    QStringList installedApps;
    for (const QString& name : store.common.currentConfig()->monitoredApps) {
        // The names come from the configuration, so the store may not know an app or may have it
        // without an installed version. Both are passed over.
        if (const auto app = store.app(name); app && app->isInstalled())
            installedApps << visitedApp(name, app->installedSeq);
    }
    table.update({{u"installedApps"_s, installedApps.join(u',')}}, {});
}

} // namespace PlinthMonitor
