#pragma once

#include "Base/Core/LQError.h"

#include <QJsonObject>
#include <QTemporaryDir>

#include <optional>

// A name from a document that becomes one folder: never a way out of its parent.
bool isSafePathComponent(const QString& name);
// A path from a document or an address, taken from within a folder.
bool isSafeRelativePath(const QString& path);

// The one place that knows where the cache keeps its files. Any thread may use
// it; each file has one writer.
class QZVFile {
public:
    // Creates the folders, and empties the one for work in progress.
    explicit QZVFile(const QString& rootFolder);

    // "package" and "plinthMap" lie beside the apps that they list.
    QString configFilePath(const QString& name) const;
    std::optional<QJsonObject> readConfigFile(const QString& name) const;
    [[nodiscard]] bool writeConfigFile(const QString& name, const QJsonObject& content) const;
    void removeConfigFile(const QString& name) const;

    // One folder for each version is in it. First-generation apps have a parent of their own.
    QString appPath(const QString& appName, bool isPlinth1) const;
    QStringList appFolders(bool isPlinth1) const;

    // For what is being made, on the apps' volume: a rename brings it to its place.
    std::unique_ptr<QTemporaryDir> tempFolder() const;
    // Where the body of an unfinished download waits for the next try of this run.
    QString partPath(const QString& url) const;

    void cleanAppPath() const; // everything
    quint64 diskSize() const;  // bytes of all apps

    // For messages.
    QString pathDesc(const QString& path) const;

private:
    void createFolders() const;
    QString root_;
};

namespace QZVPackageFile {
constexpr qint64 maxSize = 512 * 1024 * 1024;    // of the archive, and of all that comes out of it
constexpr qint64 maxListSize = 16 * 1024 * 1024; // of what is read as a whole: lists, records, documents
inline QString resourceList(const QString& folder) {
    return folder + QStringLiteral("/app-res.gsc");
}
// What an increment added to the list.
inline QString incrementList(const QString& folder) {
    return folder + QStringLiteral("/app-res-incr.gsc");
}
inline QString appInfo(const QString& folder) {
    return folder + QStringLiteral("/app-info.gsc");
}
} // namespace QZVPackageFile

std::optional<QJsonObject> readJsonObject(const QString& path);
