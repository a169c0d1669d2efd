#pragma once

#include "PlinthStore.h"
#include "Reader/PlinthResourceReader.h"

// The cache as a whole: hosted pages' files from installed packages, and what
// keeps them current. Made on the main thread; queries come from any.
class Plinth {
public:
    explicit Plinth(const PlinthSettings& settings); // starts with the shipped packages, in the background
    ~Plinth();                                       // waits for what is under way

    // Looks at memory and whether the file exists: fit for the main thread.
    bool isResourceInstalled(const QString& url);
    // Reads and checks; blocks.
    PlinthResponse resourceContentForURL(const QString& url);

    PlinthStore& store() { return store_; }
    void waitForPreload(); // blocks until the shipped packages are installed

private:
    bool isServing() const { return store_.settings.status & PlinthSettings::Serving; }

    PlinthStore store_;
    platform::SerialQueue background_{QStringLiteral("com.mirrak.plinth.background")};
};
