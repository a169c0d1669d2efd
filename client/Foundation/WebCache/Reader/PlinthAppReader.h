#pragma once

#include "Base/Core/LQError.h"

#include <QString>

#include <functional>
#include <memory>
#include <optional>

class Plinth;

// Reads files of one app by their place in its package. As long as a reader
// lives, only explicit updates change the app.
class PlinthAppReader {
public:
    PlinthAppReader(Plinth& plinth, const QString& appName);
    ~PlinthAppReader();
    PlinthAppReader(const PlinthAppReader&) = delete;
    PlinthAppReader& operator=(const PlinthAppReader&) = delete;

    // Brings the app up to date first. `loaded` runs in the background, or within
    // the call when there is nothing to fetch; not after the reader's end.
    void load(std::function<void(const std::optional<LQError>& error)> loaded);

    // After a load without an error.
    bool fileExistsAtPath(const QString& path) const;
    std::optional<QByteArray> contentsAtPath(const QString& path) const;

private:
    std::optional<LQError> whyNot() const;
    std::optional<LQError> findFolder();

    Plinth& plinth_;
    const QString appName_;
    struct Life;
    std::shared_ptr<Life> life_;
    QString appInnerPath_; // empty: not loaded
};
