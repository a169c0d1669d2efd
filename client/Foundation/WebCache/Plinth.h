#pragma once

#include "Config/PlinthConfigManager.h"
#include "PlinthStore.h"
#include "Reader/PlinthResourceReader.h"
#include "Update/PlinthUpdateManager.h"

// The cache as a whole: hosted pages' files from installed packages, and what
// keeps them current. Lives on the main thread; any thread may ask it.
class Plinth {
public:
    explicit Plinth(const PlinthSettings& settings); // starts with the shipped packages, in the background
    ~Plinth();                                       // waits for what is under way

    // Looks at memory and whether the file exists: fit for the main thread.
    // `md5`: see PlinthResourceReader; reads the package's list.
    bool isResourceInstalled(const QString& url, QString* md5 = nullptr);
    // Whether the shipped packages are on their way to their places.
    bool isPreloading() const { return !hasPreloaded_; }
    // Reads and checks; blocks, at first until the shipped packages are there.
    PlinthResponse resourceContentForURL(const QString& url);

    void update() { manager_.update(); } // when it is due
    void forceUpdate() { manager_.update(UpdateTrigger::User); }
    void receiveConfigPushMessage(const QByteArray& message) { manager_.updateWithMessage(message); }
    void waitForPreload(); // blocks until the shipped packages are installed
    void clean();          // as on the first day; blocks

    PlinthStore& store() { return store_; }
    PlinthConfigUpdater& updater() { return updater_; }
    PlinthUpdateManager& updates() { return updates_; }
    QZVOperationQueue& operations() { return operations_; }

private:
    bool isServing() const { return store_.settings.status & PlinthSettings::Serving; }
    void watchTheDesktop();

    PlinthStore store_;
    QZVOperationQueue operations_;
    PlinthConfigUpdater updater_{store_};
    PlinthUpdateManager updates_{store_, updater_, operations_};
    PlinthConfigManager manager_{store_, updater_, operations_, [this] {
                                     waitForPreload(); // or it would fetch what was shipped
                                     updates_.update();
                                 }};
    std::atomic<bool> hasPreloaded_ = false;
    platform::SerialQueue preload_{QStringLiteral("com.mirrak.plinth.preload")};
};
