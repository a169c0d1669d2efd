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

std::optional<QByteArray> readFile(const QString& path) {
    const Performance::Step step(Performance::IOCost);
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

bool writeFile(const QString& path, const QByteArray& data) {
    const Performance::Step step(Performance::IOCost);
    return platform::writePrivateFile(path, data);
}

} // namespace

UVFSFileStore::UVFSFileStore(const QString& module, Kind kind)
    : UVFSStore(module, kind == Files ? "UVFS_FIlE_INDEX_TABLE"_L1 : "UVFS_LEVEL_FIlE_INDEX_TABLE"_L1,
                kind == Files ? "key"_L1 : "key, extend_key"_L1),
      kind(kind), folder(kind == Files ? UVFSCacheUtility::fileCacheDirPathForModule(module)
                                       : UVFSCacheUtility::levelFileCacheDirPathForModule(module)) {}

QString UVFSFileStore::fileName(const UVFSKey& key) const {
    return kind == Files ? nameOf(key.key) : nameOf(key.key) + u'#' + nameOf(key.extendKey);
}

QString UVFSFileStore::pathOf(const QString& fileName) const {
    return folder.isNull() ? QString() : folder + u'/' + fileName;
}

std::optional<QByteArray> UVFSFileStore::dataForKey(const UVFSKey& key, std::optional<LQError>& failure) {
    QString name;
    QString digest;
    bool isEncrypted = false;
    {
        const Performance::Step step(Performance::IndexCost);
        auto rows = query("select filename, encrypt, file_md5 from %1 where %2"_L1, key).resultSet;
        if (!rows.next()) {
            if (rows.lastError())
                failure = error(-3001, u"文件缓索引获取失败"_s);
            return {};
        }
        name = rows.stringForColumnIndex(0);
        isEncrypted = rows.longForColumnIndex(1) & UVFSEncrypted;
        digest = rows.stringForColumnIndex(2);
    }
    std::optional<QByteArray> data = readFile(pathOf(name));
    if (!digest.isNull() && data && digestOf(*data) != digest) {
        removeDataForKey(key);
        failure = error(-3002, u"文件缓存校验失败"_s);
        return {};
    }
    if (data && isEncrypted)
        data =
            Performance::timed(Performance::EncryptCost, [&] { return FileCipher::decipher(*data, name); });
    if (!data) {
        removeDataForKey(key);
        failure = kind == Files ? error(-3003, u"文件缓存读取失败"_s) : error(-3101, u"读取数据失败"_s);
        return {};
    }
    if (kind == LevelFiles || module != imageModule)
        touch(key);
    return data;
}

std::optional<LQError> UVFSFileStore::setData(const QByteArray& data, const UVFSKey& key, quint64 options) {
    const QString name = Performance::timed(Performance::NameCost, [&] { return fileName(key); });
    const QByteArray stored = Performance::timed(Performance::EncryptCost, [&] {
        return options & UVFSEncrypted ? FileCipher::encipher(data, name) : data;
    });
    if (folder.isNull() || !UVFSCacheUtility::createPrivateDirectory(folder))
        return error(-3005, u"文件缓存存储失败"_s);
    UlvoDB db = UVFSDatabaseManager::sharedManager().databaseForModule(module);
    // After a crash between the two writes, the new file must not fail the old one's digest.
    if (update(db, "update %1 set file_md5 = null where %2 and file_md5 is not null"_L1, {}, key).error)
        return error(-3004, u"文件缓存索引存储失败"_s);
    if (!writeFile(pathOf(name), stored))
        return error(-3005, u"文件缓存存储失败"_s);

    const QVariant digest = options & UVFSDigest ? QVariant(digestOf(stored)) : QVariant();
    const QVariantList keys = keyValues(key);
    const QString sql =
        u"insert or replace into %1 (%2, filename, encrypt, file_md5, size, time) values (%3?, ?, ?, ?, ?)"_s
            .arg(table, keyColumns, u"?, "_s.repeated(keys.size()));
    const QVariantList row =
        keys + QVariantList{name, options, digest, stored.size(), QDateTime::currentMSecsSinceEpoch()};
    const Performance::Step step(Performance::IndexCost);
    if (db.execUpdate(sql, row).error)
        return error(-3004, u"文件缓存索引存储失败"_s);
    return {};
}

bool UVFSFileStore::containsDataForKey(const UVFSKey& key) {
    if (!UVFSStore::containsDataForKey(key))
        return false;
    if (QFile::exists(pathOf(fileName(key))))
        return true;
    removeDataForKey(key);
    return false;
}

bool UVFSFileStore::removeDataForKey(const UVFSKey& key) {
    const QString path = pathOf(fileName(key));
    return (QFile::remove(path) || !QFile::exists(path)) &&
           isRemoved(update(existingDatabase(), "delete from %1 where %2"_L1, {}, key));
}

bool UVFSFileStore::removeAllData() {
    return folder.isNull() || (QDir(folder).removeRecursively() &&
                               isRemoved(existingDatabase().execUpdate("delete from "_L1 + table)));
}
