/*
 * Lists what lies below a folder with its size on the disk, and removes entries by age or from the
 * oldest on until the total is small enough. The list is complete before anything is removed, so
 * removing doesn't disturb the iteration. entriesOf() and size() call each other: a subfolder met
 * in one level is measured by size(), which lists files of all levels and no folders, so it ends
 * there.
 */
#include "DirectoryTrim.h"

#include <QDateTime>
#include <QDirIterator>

#include <algorithm>
#include <vector>

#include <sys/stat.h>

namespace {

struct Entry {
    QFileInfo info;
    quint64 size;
};

// What the file takes up on the disk.
quint64 allocatedSize(const QString& path) {
    // lstat() measures a link itself, not its target. Blocks count 512 bytes each: a file of 1
    // byte that takes up 8 blocks counts as 4096. A file that has vanished counts as 0.
    struct stat status = {};
    return lstat(QFile::encodeName(path).constData(), &status) == 0 ? quint64(status.st_blocks) * 512 : 0;
}

std::vector<Entry> entriesOf(const QString& folder, DirectoryTrim::Depth depth) {
    const bool oneLevel = depth == DirectoryTrim::OneLevel;
    std::vector<Entry> entries;
    QDirIterator files(folder,
                       (oneLevel ? QDir::AllEntries : QDir::Files) | QDir::System | QDir::NoDotAndDotDot,
                       oneLevel ? QDirIterator::NoIteratorFlags : QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QFileInfo info = files.nextFileInfo();
        // isDir() follows links, so a link to a folder is singled out: it is measured and removed
        // as a link, and its target stays.
        const bool isFolder = info.isDir() && !info.isSymLink();
        entries.push_back(
            {info, isFolder ? DirectoryTrim::size(info.filePath()) : allocatedSize(info.filePath())});
    }
    return entries;
}

bool remove(const QFileInfo& info) {
    return info.isDir() && !info.isSymLink() ? QDir(info.filePath()).removeRecursively()
                                             : QFile::remove(info.filePath());
}

} // namespace

void DirectoryTrim::toAge(const QString& folder, qint64 seconds, Depth depth) {
    const QDateTime cutOff = QDateTime::currentDateTimeUtc().addSecs(-seconds);
    for (const Entry& entry : entriesOf(folder, depth))
        if (entry.info.lastModified() <= cutOff)
            remove(entry.info);
}

void DirectoryTrim::toBytes(const QString& folder, qint64 limit, Depth depth) {
    std::vector<Entry> entries = entriesOf(folder, depth);
    std::ranges::sort(entries, {}, [](const Entry& entry) { return entry.info.lastModified(); });
    quint64 total = 0;
    for (const Entry& entry : entries)
        total += entry.size;
    for (const Entry& entry : entries) {
        // With a limit of 100 and entries of 60, 50 and 30 from the oldest, 140 is too much, the
        // 60 goes, and 80 ends the loop. A limit of 0 is never undercut, so every entry goes.
        if (qint64(total) < limit)
            return;
        // What can't be removed still counts, so newer entries go in its place.
        if (remove(entry.info))
            total -= entry.size;
    }
}

quint64 DirectoryTrim::size(const QString& folder) {
    quint64 total = 0;
    for (const Entry& entry : entriesOf(folder, AllLevels))
        total += entry.size;
    return total;
}
