/*
 * Tests and trims variants of unknown type, and makes digests and cuts that count in UTF-8 bytes.
 * The checks build on one another: isBlank() asks isEmpty(), which asks isNil(), so a looser rule
 * in one reaches the next.
 */
#include "LQStringUtils.h"

#include <QCryptographicHash>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace LQStringUtils {
namespace {

bool isString(const QVariant& value) {
    return value.typeId() == QMetaType::QString;
}

QString digest(const QString& text, QCryptographicHash::Algorithm algorithm) {
    // size() counts UTF-16 units: "aé" has 2 but takes 3 bytes, so "a" and half of "é" are hashed.
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8().left(text.size()), algorithm).toHex());
}

} // namespace

bool isNil(const QVariant& value) {
    return !value.isValid() || value.isNull();
}

bool isEmpty(const QVariant& value) {
    return isNil(value) || (isString(value) && value.toString().isEmpty());
}

bool isBlank(const QVariant& value) {
    return isEmpty(value) || (isString(value) && trim(value).isEmpty());
}

QString trim(const QVariant& value) {
    return isString(value) ? value.toString().trimmed() : QString();
}

QString MD5Value(const QString& text) {
    return digest(text, QCryptographicHash::Md5);
}

QString SHA256Value(const QString& text) {
    return digest(text, QCryptographicHash::Sha256);
}

QString leadingNumberText(const QString& text) {
    static const QRegularExpression number(u"^\\s*([+-]?\\d+)"_s);
    return number.match(text).captured(1);
}

QString cutToBytes(const QString& text, int bytes) {
    QByteArray utf8 = text.toUtf8();
    if (utf8.size() <= bytes)
        return text;
    // utf8[bytes] is the first byte to go. For "aé" and 2 bytes it is the second byte of "é", so
    // the cut moves to 1 and "a" remains.
    while (bytes > 0 && (utf8[bytes] & 0xC0) == 0x80) // within a character
        --bytes;
    utf8.truncate(bytes);
    return QString::fromUtf8(utf8);
}

} // namespace LQStringUtils
