/*
 * Loads the signed lists of a package's files and checks files against them. The constructor reads
 * the full list, then the increment's if there is one; readList checks layout, signature and
 * entries before anything enters infos_. getResourceInfo and verifyResources work from that map.
 * The first list failure stays in error_ and makes verifyResources refuse the folder.
 */
#include "PlinthResource.h"

#include "WebCache/Files/PackageSignature.h"
#include "WebCache/Files/QZVFile.h"
#include "WebCache/PlinthError.h"
#include "WebCache/QZVUtils.h"

#include <QFile>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

bool PlinthResourceInfo::verifyResource(const QByteArray& data) const {
    // Empty data fails even without a digest to compare; with an empty md5 any other data passes.
    return !data.isEmpty() && (md5.isEmpty() || QZVUtils::md5WithData(data) == md5);
}

PlinthResource::PlinthResource(const QString& folder, const QString& appName, quint64 seq,
                               const PackageSignature& signature)
    : name_(u"%1-%2"_s.arg(appName).arg(seq)) {
    error_ = readList(QZVPackageFile::resourceList(folder), signature);
    const QString increment = QZVPackageFile::incrementList(folder);
    if (!QFile::exists(increment))
        return;
    // The increment's entries replace those of the same path in the full list. It is read even
    // after a failure, but the earlier error is kept.
    const auto error = readList(increment, signature);
    if (!error_)
        error_ = error;
}

LQError PlinthResource::fail(qint64 code, const QString& message) const {
    return plinthError(PlinthErrorCode(code), name_ + u": "_s + message);
}

// JSON, "||", a field that nobody reads, "|", signature. Signed is the digest of the JSON.
std::optional<LQError> PlinthResource::readList(const QString& path, const PackageSignature& signature) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return fail(PlinthListUnreadable, file.errorString());
    // Tested before readAll, so that an oversized file isn't loaded into memory.
    if (file.size() > QZVPackageFile::maxListSize)
        return fail(PlinthListFormat, u"app-res.gsc is too large"_s);
    const QByteArray content = file.readAll();
    // For {}||x|AAAA, end is 2, token is 5 and the signature starts at 6. The JSON ends at the
    // first "||", so it can't contain one itself.
    const qsizetype end = content.indexOf("||");
    const qsizetype token = end < 0 ? -1 : content.indexOf('|', end + 2);
    if (end <= 0 || token < 0 || token + 1 == content.size())
        return fail(PlinthListFormat, u"Invalid app-res.gsc format"_s);
    const QByteArray json = content.left(end);
    // The signature covers the 32 hexadecimal characters of the digest, not its raw bytes, and is
    // checked before the JSON is parsed.
    if (!signature.verify(QZVUtils::md5WithData(json).toLatin1(),
                          QByteArray::fromBase64(content.mid(token + 1))))
        return fail(PlinthListSignature, u"Verify app-res.gsc failed"_s);

    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(json, &error);
    if (error.error != QJsonParseError::NoError)
        return fail(PlinthListNotJson, u"Deserialization app-res.gsc failed"_s);
    if (!document.isObject())
        return fail(PlinthListNotDictionary, u"app-res.gsc not a NSDictionary"_s);
    // Collected apart and merged at the end, so a list with one bad entry adds nothing.
    QHash<QString, PlinthResourceInfo> infos;
    const QJsonObject list = document.object();
    for (auto entry = list.begin(); entry != list.end(); ++entry) {
        if (!entry.value().isObject())
            return fail(PlinthListEntryNotDictionary, u"Value of app-res.gsc not a Dictioanry"_s);
        const QJsonObject record = entry.value().toObject();
        const QString md5 = record["v"_L1].toString();
        if (md5.isEmpty())
            return fail(PlinthListEntryWithoutDigest, u"Value of app-res.gsc not contians MD5"_s);
        infos.insert(entry.key(), {md5, record["header"_L1].toObject()});
    }
    infos_.insert(infos);
    return {};
}

const PlinthResourceInfo* PlinthResource::getResourceInfo(const QString& path) const {
    const auto found = infos_.constFind(path);
    // Points into infos_: the caller must not keep it longer than this object.
    return found == infos_.cend() ? nullptr : &*found;
}

std::optional<LQError> PlinthResource::verifyResources(const QString& folder) const {
    if (error_)
        return error_;
    for (auto info = infos_.begin(); info != infos_.end(); ++info) {
        QFile file(folder + u'/' + info.key());
        // A path that isSafeRelativePath refuses is not opened, and gets the same code as a
        // missing file.
        if (!isSafeRelativePath(info.key()) || !file.open(QFile::ReadOnly))
            return fail(PlinthFileMissing, u"Verify %1 failed, file not exists"_s.arg(info.key()));
        if (!info->verifyResource(file.readAll()))
            return plinthError(PlinthFileDigest, u"%1 %2 verify failed"_s.arg(name_, info.key()));
    }
    return {};
}
