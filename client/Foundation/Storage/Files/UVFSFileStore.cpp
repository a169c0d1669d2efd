/*
 * Keeps each value in a file of its own, and in a database row the file's name, its options and,
 * if asked for, a digest. A read goes from the row to the file, checks the digest of the stored
 * bytes and only then deciphers them. A file that is missing or damaged takes its row along, one
 * that can't be read just now doesn't. A write stores the file before its row, and a removal
 * deletes files before the row, so a row remains while its files couldn't be deleted. The kind
 * decides on the table, the key columns, the folder and the form of the names.
 */
#include "UVFSFileStore.h"

#include "FileCipher.h"
#include "Storage/Module/UVFSCacheUtility.h"
#include "Storage/Module/UVFSDatabaseManager.h"
#include "Storage/Performance/UVFSPerformanceLogger.h"
#include "platform/PrivateFile.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>

using namespace Qt::StringLiterals;

namespace {

using Performance = UVFSPerformanceLogger;

// Images age from the day they were fetched, however often they are shown.
constexpr auto imageModule = "VardeckImageCache"_L1;

QString nameOf(const QString& key) {
    return QString::fromLatin1(key.toUtf8().toBase64()).replace(u'/', u'_');
}

QString digestOf(const QByteArray& data) {
    const Performance::Step step(Performance::VerifyCost);
    return QString::fromLatin1(QCryptographicHash::hash(data, QCryptographicHash::Md5).toHex());
}

// None for a file that isn't there; null when it can't be read just now.
std::optional<QByteArray> readFile(const QString& path) {
    const Performance::Step step(Performance::IOCost);
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return file.exists() ? std::optional(QByteArray()) : std::nullopt;
    const QByteArray data = file.readAll();
    // Built anew so that an empty file gives empty but not null bytes; null is kept for a failed
    // read.
    return file.error() == QFile::NoError ? QByteArray(data.constData(), data.size()) : QByteArray();
}

bool writeFile(const QString& path, const QByteArray& data) {
    const Performance::Step step(Performance::IOCost);
    return platform::writePrivateFile(path, data);
}

} // namespace

UVFSFileStore::UVFSFileStore(const QString& module, Kind kind)
    : UVFSStore(module, kind == Files ? "UVFS_FIlE_INDEX_TABLE"_L1 : "UVFS_LEVEL_FIlE_INDEX_TABLE"_L1,
                kind == Files ? "key"_L1 : "key, extend_key"_L1),
      kind_(kind), folder_(kind == Files ? UVFSCacheUtility::fileCacheDirPathForModule(module)
                                         : UVFSCacheUtility::levelFileCacheDirPathForModule(module)) {}

QString UVFSFileStore::fileName(const UVFSKey& key) const {
    // Neither "#" nor the "~" that setData() may append occurs in the encoded parts, so names
    // can't run into each other.
    return kind_ == Files ? nameOf(key.key) : nameOf(key.key) + u'#' + nameOf(key.extendKey);
}

QString UVFSFileStore::pathOf(const QString& fileName) const {
    // With a null folder the path would otherwise start at the root directory.
    return folder_.isNull() ? QString() : folder_ + u'/' + fileName;
}

std::optional<UVFSFileStore::Entry> UVFSFileStore::entry(const UVFSKey& key, std::optional<LQError>& error) {
    const Performance::Step step(Performance::IndexCost);
    const auto found =
        row(existingDatabase(), "select filename, encrypt, file_md5 from %1 where %2"_L1, key, error);
    if (!found)
        return {};
    // The encrypt column holds the whole option bits that setData() wrote, so the one bit is
    // picked out. A NULL digest becomes a null string, which dataForKey() takes as nothing to
    // check.
    return Entry{found->at(0).toString(), bool(found->at(1).toLongLong() & UVFSEncrypted),
                 found->at(2).toString()};
}

std::optional<QByteArray> UVFSFileStore::dataForKey(const UVFSKey& key, std::optional<LQError>& failure) {
    std::optional<LQError> unreadable;
    const auto found = entry(key, unreadable);
    if (!found) {
        // A closed database reads like a missing value, without a failure; other index errors are
        // reported.
        if (unreadable && unreadable->code != DatabaseClosed)
            failure = error(-3001, u"文件缓索引获取失败"_s);
        return {};
    }
    const auto noData =
        kind_ == Files ? error(-3003, u"文件缓存读取失败"_s) : error(-3101, u"读取数据失败"_s);
    std::optional<QByteArray> data = readFile(pathOf(found->fileName));
    if (data && data->isNull()) { // another time it may be read
        failure = noData;
        return {};
    }
    // The digest is that of the bytes on the disk, enciphered or not, so it is compared before
    // deciphering. A mismatch removes the value for good, and the next read finds nothing.
    if (!found->digest.isNull() && data && digestOf(*data) != found->digest) {
        removeDataForKey(key);
        failure = error(-3002, u"文件缓存校验失败"_s);
        return {};
    }
    // Takes the name from the row, not from fileName(): the key depends on it, and it may end in
    // "~".
    if (data && found->isEncrypted)
        data = Performance::timed(Performance::EncryptCost,
                                  [&] { return FileCipher::decipher(*data, found->fileName); });
    // Either the file is missing or it didn't decipher. Neither gets better by waiting, so the
    // entry goes, unlike the unreadable file above.
    if (!data) {
        removeDataForKey(key);
        failure = noData;
        return {};
    }
    if (kind_ == LevelFiles || module_ != imageModule)
        touch(key);
    return data;
}

std::optional<LQError> UVFSFileStore::setData(const QByteArray& data, const UVFSKey& key, quint64 options) {
    const bool isEncrypted = options & UVFSEncrypted;
    std::optional<LQError> unreadable;
    const auto before = entry(key, unreadable);
    // When encryption is switched on or off, the new content goes to the other of two names: a row
    // with "X" moves to "X~", and at the next switch back to "X". Until the row is replaced, it
    // still points to the old file, whose content fits its encrypt flag. Without a switch the name
    // in the row stays and its file is written over.
    const bool moves = before && before->isEncrypted != isEncrypted;
    const QString name = Performance::timed(Performance::NameCost, [&] {
        const QString first = fileName(key);
        return !before ? first : !moves ? before->fileName : before->fileName == first ? first + u'~' : first;
    });
    // The name has to be settled before this, as the cipher's key is made from it.
    const QByteArray stored = Performance::timed(
        Performance::EncryptCost, [&] { return isEncrypted ? FileCipher::encipher(data, name) : data; });
    if (folder_.isNull() || !UVFSCacheUtility::createPrivateDirectory(folder_))
        return error(-3005, u"文件缓存存储失败"_s);
    UlvoDB db = UVFSDatabaseManager::sharedManager().databaseForModule(module_);
    // After a crash between the two writes, the new file must not fail the old one's digest.
    if (before && !moves && !before->digest.isNull() &&
        update(db, "update %1 set file_md5 = null where %2"_L1, {}, key))
        return error(-3004, u"文件缓存索引存储失败"_s);
    if (!writeFile(pathOf(name), stored))
        return error(-3005, u"文件缓存存储失败"_s);

    // Taken from the stored bytes, as dataForKey() checks them before deciphering; without the
    // option the column is NULL.
    const QVariant digest = options & UVFSDigest ? QVariant(digestOf(stored)) : QVariant();
    const QVariantList keys = keyValues(key);
    // The repeated part adds one placeholder for each key column to the five fixed ones: with
    // "key, extend_key" that makes seven, in the order of the values below.
    const QString sql =
        u"insert or replace into %1 (%2, filename, encrypt, file_md5, size, time) values (%3?, ?, ?, ?, ?)"_s
            .arg(table_, keyColumns_, u"?, "_s.repeated(keys.size()));
    const QVariantList row =
        keys + QVariantList{name, options, digest, stored.size(), QDateTime::currentMSecsSinceEpoch()};
    const Performance::Step step(Performance::IndexCost);
    if (update(db, sql, row))
        return error(-3004, u"文件缓存索引存储失败"_s);
    // The old file goes only now that the row names the new one. Had the row failed, the old value
    // would still be complete.
    if (moves)
        QFile::remove(pathOf(before->fileName));
    return {};
}

bool UVFSFileStore::containsDataForKey(const UVFSKey& key) {
    std::optional<LQError> unreadable;
    const auto found = entry(key, unreadable);
    // A row whose file has gone is cleared away in passing; the file alone then decides the
    // answer.
    if (found && !QFile::exists(pathOf(found->fileName)))
        removeDataForKey(key);
    return found && QFile::exists(pathOf(found->fileName));
}

bool UVFSFileStore::removeDataForKey(const UVFSKey& key) {
    // Both names that setData() may have used are tried without asking the row, and a file that
    // isn't there counts as removed. If one of them stays, the row stays too, so the value is
    // still known and the call can be repeated.
    const QString first = pathOf(fileName(key));
    const auto remove = [](const QString& path) { return QFile::remove(path) || !QFile::exists(path); };
    const bool areFilesGone = remove(first) && remove(first + u'~');
    return areFilesGone && isRemoved(update(existingDatabase(), "delete from %1 where %2"_L1, {}, key));
}

bool UVFSFileStore::hasFolder() const {
    return QFile::exists(folder_);
}

bool UVFSFileStore::removeAllData() {
    // A module without a folder has nothing to remove, which counts as success. The rows go only
    // after the whole folder; if that fails halfway, the rows of files already gone are cleared
    // when they are next read.
    return folder_.isNull() || (QDir(folder_).removeRecursively() &&
                                isRemoved(update(existingDatabase(), "delete from "_L1 + table_)));
}
