#pragma once

#include <QHash>
#include <QJsonObject>
#include <QStringList>

#include <mutex>

class QZVFile;

// How much each app is used, and which must be installed again. Any thread.
class PlinthStatistics {
public:
    explicit PlinthStatistics(const QZVFile& files);

    // `interval` (ms): visits that follow sooner count as one.
    void access(const QString& appName, qint64 interval);
    double accessCount(const QString& appName) const;

    void markReinstall(const QString& appName); // a file was missing, empty or not the package's
    void fullUpdate(const QString& appName);    // all its files are new
    QStringList needReinstallApps() const;
    QJsonObject statistics() const; // all, as in the file

    void resetAccess(); // counts fade, and apps that are hardly used are forgotten
    void resetError();
    void flush(); // otherwise the file follows within a minute of use

private:
    struct App {
        double accessCount = 0;
        double lastAccessTime = 0; // of this run
        bool needReinstall = false;
    };
    void save(); // these two under the lock
    QJsonObject toDictionary() const;

    const QZVFile& files_;
    mutable std::mutex mutex_;
    QHash<QString, App> apps_;
    double lastSaveTime_;
};
