/*
 * Builds a Plinth on a temporary folder and a preload archive that the test packs itself. ship()
 * writes the archive, start() creates the Plinth that reads it, and get() asks that Plinth for an
 * address, so start() must come before get(). Settings changed in between take effect with the
 * next start().
 */
#pragma once

#include "DevelopmentService.h"
#include "WebCache/Plinth.h"
#include "WebPackages.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

// A cache with a folder of its own, which a new one finds again like after a restart.
class CacheFixture : public testing::Test {
protected:
    CacheFixture() {
        settings.rootFolder = folder.filePath(u"cache"_s);
        settings.preloadArchive = folder.filePath(u"preload.zip"_s);
        settings.appVersion = u"1"_s;
        settings.certificate = QByteArray::fromStdString(service::packages::certificate());
    }

    static void write(const QString& path, const std::string& content) {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content.data(), qint64(content.size()));
    }
    static QByteArray read(const QString& path) {
        QFile file(path);
        // A file that can't be opened gives an empty array, without a test failure.
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    QString root(const char* path) const { return settings.rootFolder + u'/' + QString::fromUtf8(path); }

    // Ships the app "shop", version 1.0, for //h.example/app/, with the application.
    void ship(const service::packages::Files& files, int seq = 7, const std::string& version = "100") {
        // Two configuration documents tie the address to the app and the app to its version and
        // seq; both carry the same document version.
        service::packages::Files archive{
            {"h5-prefixes.gsc", R"({"v":")" + version + R"(","prefixes":{"//h.example/app/":{"*":"shop"}}})"},
            {"h5-apps.gsc", R"({"v":")" + version + R"(","apps":{"shop":{"v":"1.0","f":5,"s":)" +
                                std::to_string(seq) + "}}}"}};
        // The app's files go below the folder of its name and version, so "x.js" is stored as
        // "shop/1.0/x.js".
        for (const auto& [path, content] : service::packages::package(files, "//h.example/app/"))
            archive["shop/1.0/" + path] = content;
        write(settings.preloadArchive, service::packages::zip(archive));
    }
    // Until what the start installs is there.
    void start() {
        // The old object must be gone before the new one opens the same folder. The assignment
        // alone would destroy it only after the new one was built.
        plinth.reset();
        plinth = std::make_unique<Plinth>(settings);
        plinth->waitForPreload();
    }
    std::optional<QByteArray> get(const QString& url) { return plinth->resourceContentForURL(url).data; }

    const QTemporaryDir folder;
    PlinthSettings settings;
    // Declared last, so that it is destroyed before the folder is removed.
    std::unique_ptr<Plinth> plinth;
};
