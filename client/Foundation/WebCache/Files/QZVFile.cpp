/*
 * Lays out the folders below one root and reads and writes the JSON files in them. Paths are put
 * together here from config names, app names and download addresses. What lies under staging lasts
 * only until the next QZVFile is made for the same root, while the other folders stay until
 * cleanAppPath removes everything. Names aren't checked when a path is built; the two functions at
 * the top are there for callers to do so first.
 */
#include "QZVFile.h"

#include "WebCache/QZVUtils.h"
#include "platform/PrivateFile.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QJsonDocument>

#include <algorithm>

using namespace Qt::StringLiterals;

// Accepts a single file or folder name, nothing that leads to another level.
bool isSafePathComponent(const QString& name) {
    return !name.isEmpty() && name != "."_L1 && name != ".."_L1 && !name.contains(u'/') &&
           !name.contains(QChar::Null);
}

bool isSafeRelativePath(const QString& path) {
    // Only a whole part ".." is refused: "a..b/c" passes, "a/../b" doesn't.
    return !path.isEmpty() && !path.startsWith(u'/') && !path.contains(QChar::Null) &&
           !path.split(u'/').contains(".."_L1);
}

std::optional<QJsonObject> readJsonObject(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return {};
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll());
    // A missing file, broken JSON and a document that is an array all give nullopt; an empty
    // object is a value.
    return document.isObject() ? std::optional(document.object()) : std::nullopt;
}

QZVFile::QZVFile(const QString& rootFolder) : root_(rootFolder) {
    // Leftovers of an earlier run are removed, so a second QZVFile on the same root would delete
    // the staging files of the first.
    QDir(root_ + u"/staging"_s).removeRecursively();
    createFolders();
}

void QZVFile::createFolders() const {
    for (const auto& name : {u"/config"_s, u"/apps"_s, u"/plinth"_s, u"/staging/downloads"_s})
        QDir().mkpath(root_ + name);
}

QString QZVFile::configFilePath(const QString& name) const {
    if (name == "package"_L1)
        return root_ + u"/apps/h5-apps.gsc"_s;
    if (name == "plinthMap"_L1)
        return root_ + u"/plinth/plinth-map.gsc"_s;
    // Both arguments are filled in at once, so a "%2" inside the root path isn't replaced.
    return u"%1/config/%2.config"_s.arg(root_, name);
}

std::optional<QJsonObject> QZVFile::readConfigFile(const QString& name) const {
    return readJsonObject(configFilePath(name));
}

bool QZVFile::writeConfigFile(const QString& name, const QJsonObject& content) const {
    createFolders(); // somebody may have cleaned up
    return platform::writePrivateFile(configFilePath(name),
                                      QJsonDocument(content).toJson(QJsonDocument::Compact));
}

void QZVFile::removeConfigFile(const QString& name) const {
    QFile::remove(configFilePath(name));
}

QString QZVFile::appPath(const QString& appName, bool isPlinth1) const {
    // An empty name gives the folder that holds all apps of that kind, which appFolders and
    // diskSize rely on.
    return root_ + (isPlinth1 ? "/plinth/"_L1 : "/apps/"_L1) + appName;
}

QStringList QZVFile::appFolders(bool isPlinth1) const {
    return QDir(appPath({}, isPlinth1)).entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot);
}

std::unique_ptr<QTemporaryDir> QZVFile::tempFolder() const {
    createFolders();
    // The caller owns the folder, and QTemporaryDir deletes it with its content when destroyed,
    // unless told otherwise. isValid() tells whether it could be made.
    return std::make_unique<QTemporaryDir>(root_ + u"/staging/XXXXXX"_s);
}

QString QZVFile::partPath(const QString& url) const {
    // Depends on the address alone, so the same URL leads to the same file again.
    return root_ + u"/staging/downloads/"_s + QZVUtils::md5WithData(url.toUtf8());
}

void QZVFile::cleanAppPath() const {
    // Takes the saved configurations and staging along with the apps.
    QDir(root_).removeRecursively();
    createFolders();
}

quint64 QZVFile::diskSize() const {
    quint64 size = 0;
    // Counts both app folders with the table and map files stored in them, but neither config nor
    // staging.
    for (const bool isPlinth1 : {false, true}) {
        QDirIterator files(appPath({}, isPlinth1), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            files.next();
            size += quint64(files.fileInfo().size());
        }
    }
    return size;
}

QString QZVFile::pathDesc(const QString& path) const {
    // The slash keeps similar names apart: with the root "/data/w", "/data/w/apps/a" becomes
    // "/apps/a", while "/data/w2/a" stays as it is.
    return path.startsWith(root_ + u'/') ? path.mid(root_.size()) : path;
}
