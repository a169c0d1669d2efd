/*
 * Keeps a record for each app, with a visit count that fades and a mark for reinstallation, and
 * mirrors the records in a JSON file. The public methods take the mutex and may then call save()
 * or toDictionary(), which must not lock again. There is no timer: changes reach the file with the
 * first call of save() after the interval, or with flush().
 */
#include "PlinthStatistics.h"

#include "WebCache/Files/QZVFile.h"
#include "WebCache/QZVUtils.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

const QString fileName = u"packageStatistics"_s;
constexpr double saveInterval = 60; // s
constexpr double hardlyUsed = 0.3;  // one visit fades to this after six cleanups

} // namespace

PlinthStatistics::PlinthStatistics(const QZVFile& files) : files_(files), lastSaveTime_(QZVUtils::now()) {
    const QJsonObject saved = files.readConfigFile(fileName).value_or(QJsonObject());
    for (auto app = saved.begin(); app != saved.end(); ++app) {
        // The mark is written as 0 or 1, and QJsonValue::toBool() gives false for numbers, hence
        // the way through QVariant. The last access starts at 0, so that an app's first visit of a
        // run counts.
        const QJsonObject record = app.value().toObject();
        apps_.insert(app.key(), {record["accessCount"_L1].toDouble(), 0,
                                 record["needReinstall"_L1].toVariant().toBool()});
    }
}

void PlinthStatistics::access(const QString& appName, qint64 interval) {
    const std::lock_guard lock(mutex_);
    App& app = apps_[appName];
    const double now = QZVUtils::now();
    // Measured from the last visit that counted: with 1000 ms, visits at 0, 0.6 and 1.2 s count as
    // two.
    if ((now - app.lastAccessTime) * 1000 > double(interval)) {
        ++app.accessCount;
        app.lastAccessTime = now;
    }
    save();
}

double PlinthStatistics::accessCount(const QString& appName) const {
    const std::lock_guard lock(mutex_);
    return apps_.value(appName).accessCount;
}

void PlinthStatistics::markReinstall(const QString& appName) {
    const std::lock_guard lock(mutex_);
    apps_[appName].needReinstall = true;
    save();
}

void PlinthStatistics::fullUpdate(const QString& appName) {
    const std::lock_guard lock(mutex_);
    // Not [], which would add a record for an app that has none.
    if (const auto app = apps_.find(appName); app != apps_.end())
        app->needReinstall = false;
    save();
}

QStringList PlinthStatistics::needReinstallApps() const {
    const std::lock_guard lock(mutex_);
    QStringList names;
    for (auto app = apps_.begin(); app != apps_.end(); ++app) {
        if (app->needReinstall)
            names << app.key();
    }
    return names;
}

void PlinthStatistics::resetAccess() {
    const std::lock_guard lock(mutex_);
    erase_if(apps_, [](const auto& app) {
        // A count of 1 becomes 0.69, 0.53, 0.42, 0.35, 0.302 and then 0.26, while 1000 falls to
        // 6.9 at once. A marked app stays known however little it is used.
        app.value().accessCount = std::log1p(app.value().accessCount);
        return app.value().accessCount < hardlyUsed && !app.value().needReinstall;
    });
    save();
}

void PlinthStatistics::resetError() {
    const std::lock_guard lock(mutex_);
    erase_if(apps_, [](const auto& app) {
        app.value().needReinstall = false;
        return app.value().accessCount < hardlyUsed;
    });
    save();
}

QJsonObject PlinthStatistics::statistics() const {
    const std::lock_guard lock(mutex_);
    return toDictionary();
}

void PlinthStatistics::flush() {
    const std::lock_guard lock(mutex_);
    lastSaveTime_ = 0;
    save();
}

void PlinthStatistics::save() {
    const double now = QZVUtils::now();
    if (now - lastSaveTime_ <= saveInterval)
        return;
    // Set before writing, so that a failed write isn't repeated by every visit but waits for the
    // next interval.
    lastSaveTime_ = now;
    (void)files_.writeConfigFile(fileName, toDictionary());
}

QJsonObject PlinthStatistics::toDictionary() const {
    QJsonObject content;
    for (auto app = apps_.begin(); app != apps_.end(); ++app)
        content.insert(app.key(), QJsonObject{{"accessCount"_L1, app->accessCount},
                                              {"needReinstall"_L1, int(app->needReinstall)}});
    return content;
}
