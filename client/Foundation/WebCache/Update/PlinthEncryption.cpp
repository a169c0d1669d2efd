#include "PlinthEncryption.h"

#include "WebCache/Config/PlinthAppConfig.h"
#include "WebCache/PlinthError.h"
#include "WebCache/QZVUtils.h"

#include <QCryptographicHash>
#include <QtEndian>

#include <zlib.h>

using namespace Qt::StringLiterals;

// Length, "IEND", digest of the archive, the archive with every byte changed by
// the package's number, checksum of all since "IEND".
std::variant<QByteArray, LQError> PlinthEncryption::decryptTypeA(const QByteArray& picture,
                                                                 const PlinthAppConfig& app) {
    constexpr qint64 digestSize = 16, numberSize = 4;
    const auto fail = [&](PlinthErrorCode code, const QString& message) {
        return plinthError(code, u"%1-%2: %3"_s.arg(app.name).arg(app.seq).arg(message));
    };
    const auto numberAt = [&](qint64 position) {
        return qFromBigEndian<quint32>(picture.constData() + position);
    };
    const qint64 chunk = picture.indexOf("IEND");
    if (chunk < 0)
        return fail(PlinthImageWithoutEnd, u"Decryption IEND not exists"_s);
    if (chunk < numberSize)
        return fail(PlinthImageTooShortBefore, u"Too little data before IEND"_s);
    const qint64 length = numberAt(chunk - numberSize);
    if (length < digestSize)
        return fail(PlinthImageLength, u"Invalid IEND data length: %1"_s.arg(length));
    const qint64 end = chunk + numberSize + length;
    if (picture.size() < end + numberSize)
        return fail(PlinthImageTooShortAfter, u"Too little data after IEND"_s);
    const auto* const data = reinterpret_cast<const Bytef*>(picture.constData() + chunk);
    if (crc32_z(0, data, size_t(end - chunk)) != numberAt(end))
        return fail(PlinthImageChecksum, u"CRC failed"_s);
    const QByteArray digest = picture.mid(chunk + numberSize, digestSize);
    QByteArray archive = picture.mid(chunk + numberSize + digestSize, length - digestSize);
    for (char& byte : archive)
        byte = char(byte ^ char(app.seq));
    if (QCryptographicHash::hash(archive, QCryptographicHash::Md5) != digest)
        return fail(PlinthArchiveDigest,
                    u"Verify %1 with original %2 failed"_s.arg(QZVUtils::md5WithData(archive),
                                                               QString::fromLatin1(digest.toHex())));
    return archive;
}
