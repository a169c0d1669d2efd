/*
 * Takes URLs and their queries apart, changes single parameters and makes picture URLs of a given
 * size. Both remake functions go through withQuery(), which edits the encoded query piece by
 * piece, while parametersOfQuery() decodes it into a map. Names are compared and read through
 * URLDecodedString(), so differently escaped spellings of a name count as the same.
 */
#include "LQURLUtils.h"

#include "Base/Environment/LQServiceSettings.h"

#include <QRegularExpression>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace LQURLUtils {
namespace {

bool hasBrokenEscape(const QString& text) {
    static const QRegularExpression broken(u"%(?![0-9A-Fa-f]{2})"_s);
    return broken.match(text).hasMatch();
}

QString textOf(const QVariant& value) {
    // A Bool goes out as "1" or "0", where toString() would give "true" or "false". A URL goes out
    // in its encoded form, which is then escaped once more as a value.
    switch (value.typeId()) {
    case QMetaType::QUrl:
        return QString::fromLatin1(value.toUrl().toEncoded());
    case QMetaType::Bool:
        return QString::number(value.toInt());
    case QMetaType::QString:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Float:
    case QMetaType::Double:
        return value.toString();
    default:
        return {};
    }
}

// Pieces of the query that aren't concerned stay to the letter: they may be another site's.
QUrl withQuery(const QUrl& url, const QStringList& removedNames, const QVariantMap& added) {
    if (url.isLocalFile() || url.isEmpty())
        return {};
    // Every piece with a removed name goes, then the new ones follow at the end in the order of
    // their keys: "a=1&b=2&a=3" with a = 9 becomes "b=2&a=9".
    QStringList pieces = url.query(QUrl::FullyEncoded).split(u'&', Qt::SkipEmptyParts);
    pieces.removeIf([&](const QString& piece) {
        return removedNames.contains(URLDecodedString(piece.section(u'=', 0, 0)));
    });
    for (auto [key, value] : added.asKeyValueRange())
        pieces << QString::fromLatin1(QUrl::toPercentEncoding(key) + '=' +
                                      QUrl::toPercentEncoding(textOf(value)));
    QUrl result = url;
    // A null query takes the "?" away too.
    result.setQuery(pieces.isEmpty() ? QString() : pieces.join(u'&'));
    return result;
}

} // namespace

QString URLEncodedString(const QString& text) {
    // "%" is in the list, so text that is already escaped gets escaped again: "%20" becomes
    // "%2520". Every character here has a two-digit code, which the "%XX" form needs.
    static const QString escaped = u"^!*'`();:@&=+$,/?%#[]\" "_s;
    QString result;
    result.reserve(text.size());
    for (const QChar c : text) {
        if (escaped.contains(c))
            result += QChar(u'%') + QString::number(c.unicode(), 16).toUpper();
        else
            result += c;
    }
    return result;
}

QString URLDecodedString(const QString& text) {
    // fromPercentEncoding() doesn't report a broken escape, so it is looked for first. Bytes that
    // are no UTF-8, such as "%FF", show up in the decoder and give null as well.
    if (hasBrokenEscape(text))
        return {};
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString result = decoder(QByteArray::fromPercentEncoding(text.toUtf8()));
    return decoder.hasError() ? QString() : result;
}

QString withOutParameters(const QUrl& url) {
    if (url.isLocalFile() || url.isEmpty())
        return {};
    return QString::fromLatin1(url.toEncoded(QUrl::RemoveQuery | QUrl::RemoveFragment));
}

QVariantMap parameters(const QUrl& url) {
    return url.isLocalFile() ? QVariantMap() : parametersOfQuery(url.query(QUrl::FullyEncoded));
}

QVariantMap parametersOfQuery(const QString& query) {
    QVariantMap result;
    for (const QString& piece : query.split(u'&', Qt::SkipEmptyParts)) {
        const QStringList parts = piece.split(u'=');
        if (parts.size() != 2)
            continue;
        const QString key = URLDecodedString(parts[0]), value = URLDecodedString(parts[1]);
        // A name or value that couldn't be decoded is null and drops out here with the empty ones.
        if (!key.isEmpty() && !value.isEmpty())
            result[key] = value;
    }
    return result;
}

QUrl remakeURL(const QUrl& url, const QVariantMap& addedParameters) {
    // With nothing to set, even a file URL comes back as it was; withQuery() would answer an empty
    // one.
    if (addedParameters.isEmpty())
        return url;
    return withQuery(url, addedParameters.keys(), addedParameters);
}

QUrl remakeURLByRemoveParameters(const QUrl& url, const QStringList& keys) {
    if (keys.isEmpty())
        return url;
    return withQuery(url, keys, {});
}

QUrl URLWithUnicodeString(const QString& text) {
    static const QRegularExpression allowed(
        u"^[A-Za-z0-9\\-._~!$&'()*+,;=:@/?%\\[\\]]+(#[A-Za-z0-9\\-._~!$&'()*+,;=:@/?%]*)?$"_s);
    // Text that is a proper URL already keeps its escapes. The pattern lets a single "#" through,
    // as the start of the fragment.
    if (allowed.match(text).hasMatch() && !hasBrokenEscape(text)) {
        const QUrl url(text, QUrl::StrictMode);
        if (url.isValid())
            return url;
    }
    // "%", "#" and the brackets aren't among the exceptions, so they get escaped: "a%20ü" becomes
    // "a%2520%C3%BC", and a "#" ends up within the path instead of starting a fragment. Text of
    // white space only gives no bytes and so an invalid URL.
    const QByteArray encoded =
        QUrl::toPercentEncoding(text.trimmed().isEmpty() ? QString() : text, "!$&'()*+,;=:@/?");
    return encoded.isEmpty() ? QUrl() : QUrl::fromEncoded(encoded);
}

QString stringByClipUrl(const QString& url, QSizeF size, double scale) {
    if (url.startsWith(u"file://", Qt::CaseInsensitive))
        return url;
    QString picture = url;
    const auto at = url.indexOf(u'@');
    if (at >= 0) {
        // The old size goes with everything from the first "@", so asking again for another size
        // doesn't pile up endings.
        picture.truncate(at);
    } else {
        if (!URLWithUnicodeString(url).host().contains(u"pelora"))
            return url;
        picture.replace(LQServiceSettings::oldPictureHost, LQServiceSettings::pictureHost);
    }
    // Fractions of a pixel are cut off, not rounded: 100 × 33.5 points at scale 1.5 ask for
    // "150w_50h".
    return u"%1@%2w_%3h_90q_1c_1e.jpg"_s.arg(picture, QString::number(qint64(size.width() * scale)),
                                             QString::number(qint64(size.height() * scale)));
}

} // namespace LQURLUtils
