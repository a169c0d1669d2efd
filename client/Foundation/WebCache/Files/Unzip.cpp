/*
 * Entries of an archive are taken in its own order and streamed to the disk through a fixed
 * buffer. One budget of bytes, `room`, goes by reference through all the steps: unzip() sets it,
 * unpackEntry() charges an entry's path to it and writeEntry() the content. The first failure ends
 * the walk, and what was written by then stays.
 */
#include "Unzip.h"

#include "WebCache/PlinthError.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>

#include <array>
#include <unzip.h>

using namespace Qt::StringLiterals;

namespace {

struct Close {
    void operator()(void* archive) const { unzClose(archive); }
};

bool writeEntry(void* archive, const QString& path, qint64& room) {
    QFile file(path);
    if (!QDir().mkpath(QFileInfo(path).path()) || !file.open(QFile::WriteOnly))
        return false;
    std::array<char, 64 * 1024> buffer;
    for (;;) {
        const int size = unzReadCurrentFile(archive, buffer.data(), buffer.size());
        // Zero is the end of the entry, less is an error. The flush brings out a failed write
        // while it can still be reported.
        if (size <= 0)
            return size == 0 && file.flush();
        // Charged as the bytes come out; the size that the archive declares is not relied on.
        room -= size;
        if (room < 0 || file.write(buffer.data(), size) != size)
            return false;
    }
}

bool unpackEntry(void* archive, const QString& folder, qint64& room) {
    unz_file_info64 info;
    if (unzGetCurrentFileInfo64(archive, &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK)
        return false;
    QByteArray name(qsizetype(info.size_filename) + 1, '\0'); // with its end
    if (unzGetCurrentFileInfo64(archive, nullptr, name.data(), uLong(name.size()), nullptr, 0, nullptr, 0) !=
        UNZ_OK)
        return false;
    const QString path = QString::fromUtf8(name.constData());
    // An entry that is left out is no failure and costs nothing. The test for two dots also leaves
    // out names such as "a..b.js".
    if (path.contains(".."_L1) || !isSafeRelativePath(path))
        return true;
    constexpr qint64 block = 4096; // of a disk
    // "a/b/c.js" has two slashes, so it costs 3 * 4096 = 12288 bytes before its content.
    room -= (path.count(u'/') + 1) * block;
    if (room < 0)
        return false;
    if (path.endsWith(u'/'))
        return QDir().mkpath(folder + u'/' + path);
    if (unzOpenCurrentFile(archive) != UNZ_OK)
        return false;
    const bool written = writeEntry(archive, folder + u'/' + path, room);
    // The entry is closed first, so that this happens after a failed write, too.
    return unzCloseCurrentFile(archive) == UNZ_OK && written; // closing checks the checksum
}

} // namespace

std::optional<LQError> unzip(const QString& archive, const QString& folder, qint64 limit) {
    const std::unique_ptr<void, Close> file(unzOpen64(QFile::encodeName(archive).constData()));
    if (!file)
        return plinthError(PlinthUnzipOpenFailed, u"Open zip file %1 failed"_s.arg(archive));
    QDir().mkpath(folder);
    // The folder is made before this, as its volume is asked for by its path. With 600 MiB left
    // and a limit of 512 MiB, the budget is 300 MiB.
    qint64 room = std::min(limit, QStorageInfo(folder).bytesAvailable() / 2);
    unz_global_info64 info;
    int status = unzGetGlobalInfo64(file.get(), &info);
    if (status == UNZ_OK && info.number_entry > 0)
        status = unzGoToFirstFile(file.get());
    // An archive without entries is a success. There is no step beyond the last entry, since its
    // status would count as a failure.
    for (ZPOS64_T i = 0; status == UNZ_OK && i < info.number_entry; ++i) {
        if (!unpackEntry(file.get(), folder, room))
            status = UNZ_ERRNO;
        else if (i + 1 < info.number_entry)
            status = unzGoToNextFile(file.get());
    }
    if (status != UNZ_OK)
        return plinthError(PlinthUnzipFailed, u"Unzip %1 to %2 failed"_s.arg(archive, folder));
    return {};
}
