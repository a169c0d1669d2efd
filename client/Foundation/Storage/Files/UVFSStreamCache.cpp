#include "UVFSStreamCache.h"

#include "Base/Utils/CopyFile.h"
#include "DirectoryTrim.h"
#include "Storage/Module/UVFSCacheUtility.h"
#include "UVFSEncoding.h"

#include "platform/Archive.h"
#include "platform/Paths.h"
#include "platform/PrivateFile.h"

#include <QFileInfo>

#include <filesystem>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {

// The buffers of all modules, and where in its stream each one begins. Those
// places are on disk before the buffer is: a buffer that lacks its beginning must
// never look whole after a crash.
class StreamBuffers {
public:
    static StreamBuffers& shared() {
        static StreamBuffers buffers;
        return buffers;
    }

    QString path(const QString& key) const { return folder_ + u'/' + UVFSEncoding::md5FileName(key); }

    qint64 resume(const QString& key) {
        const std::lock_guard lock(mutex_);
        runs_.remove(key);
        if (starts_.value(key, -1) == 0 && QFile::exists(path(key)))
            return QFileInfo(path(key)).size();
        QFile::remove(path(key));
        return -1;
    }

    void write(const QByteArray& data, qint64 offset, const QString& key) {
        const std::lock_guard lock(mutex_);
        QFile file(path(key));
        const qint64 end = starts_.value(key, 0) + file.size();
        const bool continues = file.exists() && (offset == end || runs_.value(key, -1) == offset);
        if (!continues && !begin(key, offset))
            return;
        runs_.insert(key, offset);
        const bool written = file.open(QIODevice::WriteOnly | QIODevice::Append) &&
                             file.setPermissions(QFile::ReadOwner | QFile::WriteOwner) &&
                             file.write(data) == data.size() && file.flush();
        if (!written) { // with a gap in it, what follows would stand in the wrong place
            file.remove();
            runs_.remove(key);
        }
    }

    std::optional<QByteArray> read(const QString& key, qint64 location, qint64 length) {
        const std::lock_guard lock(mutex_);
        QFile file(path(key));
        const qint64 position = location - starts_.value(key, 0);
        if (position < 0 || length <= 0 || length > file.size() - position ||
            !file.open(QIODevice::ReadOnly) || !file.seek(position))
            return {};
        const QByteArray data = file.read(length);
        return data.size() == length ? std::optional(data) : std::nullopt;
    }

    // Moves a buffer that is whole to its place.
    void finish(const QString& key, const QString& destination) {
        const std::lock_guard lock(mutex_);
        runs_.remove(key);
        if (starts_.value(key, -1) != 0 || QFile::exists(destination))
            return;
        std::error_code error;
        const auto from = path(key).toStdString();
        const auto to = destination.toStdString();
        std::filesystem::rename(from, to, error);
        if (error) { // another disk: nobody may see half a copy
            const auto copy = to + ".part";
            error = copyFile(from, copy);
            if (!error)
                std::filesystem::rename(copy, to, error);
            if (error)
                return;
            std::filesystem::remove(from, error);
        }
        starts_.remove(key);
    }

private:
    StreamBuffers() {
        QFile file(metaPath());
        if (!file.open(QIODevice::ReadOnly))
            return;
        const QVariantMap stored = platform::archive::decode(file.readAll()).value_or(QVariant()).toMap();
        for (auto entry = stored.begin(); entry != stored.end(); ++entry)
            starts_.insert(entry.key(), entry->toLongLong());
    }

    QString metaPath() const { return folder_ + "/StreamCacheMeta.data"_L1; }

    bool begin(const QString& key, qint64 offset) {
        QFile::remove(path(key));
        starts_.insert(key, offset);
        QVariantMap stored;
        for (auto entry = starts_.begin(); entry != starts_.end(); ++entry)
            if (entry.key() == key || QFile::exists(path(entry.key())))
                stored.insert(entry.key(), *entry);
        return UVFSCacheUtility::createPrivateDirectory(folder_) &&
               platform::writePrivateFile(metaPath(), platform::archive::encode(stored));
    }

    const QString folder_ = platform::paths::caches() + "/StreamCacheTemp"_L1;
    std::mutex mutex_;
    QHash<QString, qint64> starts_;
    QHash<QString, qint64> runs_; // the offset that the last piece of this run came with
};

} // namespace

qint64 UVFSStreamCache::resumingDataLengthForKey(const QString& key) {
    return key.isEmpty() ? -1 : StreamBuffers::shared().resume(key);
}

void UVFSStreamCache::writeData(const QByteArray& data, quint64 offset, const QString& key) {
    if (!key.isEmpty())
        StreamBuffers::shared().write(data, qint64(offset), key);
}

std::optional<QByteArray> UVFSStreamCache::readDataForKey(const QString& key, quint64 location,
                                                          quint64 length) {
    return key.isEmpty() ? std::nullopt : StreamBuffers::shared().read(key, qint64(location), qint64(length));
}

void UVFSStreamCache::finishWriteFileForKey(const QString& key) {
    const QString folder = UVFSCacheUtility::streamCacheDirPathForModule(module_);
    if (!key.isEmpty() && !folder.isNull() && UVFSCacheUtility::createPrivateDirectory(folder))
        StreamBuffers::shared().finish(key, finishedFilePath(key));
}

QString UVFSStreamCache::finishedFilePath(const QString& key) const {
    const QString folder = UVFSCacheUtility::streamCacheDirPathForModule(module_);
    return folder.isNull() ? QString() : folder + u'/' + UVFSEncoding::md5FileName(key);
}

QString UVFSStreamCache::cachedFilePathForKey(const QString& key) const {
    const QString path = finishedFilePath(key);
    return !key.isEmpty() && QFile::exists(path) ? path : QString();
}

void UVFSStreamCache::removeCachedFileForKey(const QString& key) {
    if (const QString path = cachedFilePathForKey(key); !path.isNull())
        QFile::remove(path);
}

quint64 UVFSStreamCache::totalByte() const {
    const QString folder = UVFSCacheUtility::streamCacheDirPathForModule(module_);
    return folder.isNull() ? 0 : DirectoryTrim::size(folder);
}

void UVFSStreamCache::trimToTime(double ageInSeconds) {
    if (const QString folder = UVFSCacheUtility::streamCacheDirPathForModule(module_); !folder.isNull())
        DirectoryTrim::toAge(folder, qint64(ageInSeconds), DirectoryTrim::AllLevels);
}

void UVFSStreamCache::trimToBytes(quint64 bytes) {
    if (const QString folder = UVFSCacheUtility::streamCacheDirPathForModule(module_); !folder.isNull())
        DirectoryTrim::toBytes(folder, qint64(bytes), DirectoryTrim::AllLevels);
}
