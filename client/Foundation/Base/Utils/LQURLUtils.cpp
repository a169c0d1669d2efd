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
    switch (value.typeId()) {
    case QMetaType::QUrl:
        return QString::fromLatin1(value.toUrl().toEncoded());
    case QMetaType::Bool:
        return QString::number(value.toInt());
    case QMetaType::QString:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Double:
        return value.toString();
    default:
        return {};
    }
}

QUrl rebuild(const QUrl& url, const QVariantMap& parameters) {
    const QString base = withOutParameters(url);
    if (base.isNull())
        return {};
    QStringList pairs;
    for (auto [key, value] : parameters.asKeyValueRange())
        pairs << QString::fromLatin1(QUrl::toPercentEncoding(key) + '=' +
                                     QUrl::toPercentEncoding(textOf(value)));
    QString text = base;
    if (!pairs.isEmpty())
        text += QChar(u'?') + pairs.join(u'&');
    if (url.hasFragment())
        text += QChar(u'#') + url.fragment(QUrl::FullyEncoded);
    return URLWithUnicodeString(text);
}

} // namespace

QString URLEncodedString(const QString& text) {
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
        if (!key.isEmpty() && !value.isEmpty())
            result[key] = value;
    }
    return result;
}

QUrl remakeURL(const QUrl& url, const QVariantMap& addedParameters) {
    if (addedParameters.isEmpty())
        return url;
    QVariantMap merged = parameters(url);
    merged.insert(addedParameters);
    return rebuild(url, merged);
}

QUrl remakeURLByRemoveParameters(const QUrl& url, const QStringList& keys) {
    if (keys.isEmpty())
        return url;
    QVariantMap left = parameters(url);
    for (const QString& key : keys)
        left.remove(key);
    return rebuild(url, left);
}

QUrl URLWithUnicodeString(const QString& text) {
    static const QRegularExpression allowed(
        u"^[A-Za-z0-9\\-._~!$&'()*+,;=:@/?%\\[\\]]+(#[A-Za-z0-9\\-._~!$&'()*+,;=:@/?%]*)?$"_s);
    if (allowed.match(text).hasMatch() && !hasBrokenEscape(text)) {
        const QUrl url(text, QUrl::StrictMode);
        if (url.isValid())
            return url;
    }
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
        picture.truncate(at);
    } else {
        if (!URLWithUnicodeString(url).host().contains(u"pelora"))
            return url;
        picture.replace(LQServiceSettings::oldPictureHost, LQServiceSettings::pictureHost);
    }
    return u"%1@%2w_%3h_90q_1c_1e.jpg"_s.arg(picture, QString::number(qint64(size.width() * scale)),
                                             QString::number(qint64(size.height() * scale)));
}

} // namespace LQURLUtils
