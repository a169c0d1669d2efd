#pragma once

#include "WebCache/Operation/QZVOperation.h"

class Plinth;

// Reads files of one app by their place in its package. As long as a reader
// lives, only explicit updates change the app.
class PlinthAppReader {
public:
    PlinthAppReader(Plinth& plinth, const QString& appName);
    ~PlinthAppReader();
    PlinthAppReader(const PlinthAppReader&) = delete;
    PlinthAppReader& operator=(const PlinthAppReader&) = delete;

    static bool canHandleName(Plinth& plinth, const QString& appName);

    // Brings the app up to date first. `loaded` runs in the background, or within
    // the call when there is nothing to fetch; not after the reader's end. Later
    // calls are told the first one's result.
    void load(std::function<void(const std::optional<LQError>& error)> loaded);
    double progress() const; // of the load, 0 to 1
    // What the load needed for a package, in seconds.
    double downloadTime() const { return times_[QStringLiteral("downloadTime")].toDouble(); }
    double unzipTime() const { return times_[QStringLiteral("unzipTime")].toDouble(); }

    // After a load without an error.
    bool fileExistsAtPath(const QString& path) const;
    std::optional<QByteArray> contentsAtPath(const QString& path) const;

private:
    std::optional<LQError> findFolder();
    void finish(const std::optional<LQError>& error);

    Plinth& plinth_;
    const QString appName_;
    struct Life;
    std::shared_ptr<Life> life_;
    QZVOperation::Ptr update_; // under way, or done
    QVariantMap times_;
    bool hasLoaded_ = false;
    std::optional<LQError> error_; // of the load
    QString appInnerPath_;         // empty: not loaded
};
