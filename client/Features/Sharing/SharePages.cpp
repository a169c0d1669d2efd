/*
 * Turns a service's answer into a sharing item, and an item into the addresses of other services'
 * share pages. The addresses are put together by one helper that escapes each value. Long links to
 * the service's own site are rewritten in item() to the domain that needsShortLink looks for, so
 * the two have to agree. The request for a short link and the reading of its answer are also here,
 * but nothing is sent from here.
 */
#include "SharePages.h"

#include "Base/Environment/LQServiceSettings.h"
#include "platform/UserDefaults.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

constexpr int longLink = 64;

using Parameters = std::initializer_list<std::pair<const char*, QString>>;

// Escapes the values but not the names, which have to be plain already. The values "x y" and "1&2"
// for a and b give "?a=x%20y&b=1%262". fromEncoded takes the text as already escaped, so the "&"
// inside a value does not split it.
QUrl page(const QString& address, Parameters parameters) {
    QByteArray text = address.toLatin1();
    char separator = '?';
    for (const auto& [name, value] : parameters) {
        text += separator + QByteArray(name) + '=' + QUrl::toPercentEncoding(value);
        separator = '&';
    }
    return QUrl::fromEncoded(text);
}

// A value in the user defaults takes precedence over the built-in one.
QString setting(const char* key, const QString& fallback) {
    return platform::UserDefaults::standard().value(QString::fromLatin1(key), fallback).toString();
}

} // namespace

namespace SharePages {

LQSharingItem item(const QVariantMap& content, const QString& type, const QString& identifier) {
    const auto text = [&](const QString& key) { return content[key].toString(); };
    QString url = text(u"url"_s);
    // A url of 63 characters stays as it is; from 64 on its host is exchanged.
    if (url.size() >= longLink)
        url.replace(LQServiceSettings::siteHost, LQServiceSettings::webDomain);
    // Filled by position, so the order has to follow the fields of LQSharingItem.
    return {type, identifier,      text(u"name"_s), text(u"author"_s), text(u"content"_s),
            url,  text(u"logo"_s), u"Pelora音乐"_s};
}

QUrl microblog(const LQSharingItem& item) {
    return page(
        u"http://%1/share/share.php"_s.arg(LQServiceSettings::microblogShareHost),
        {{"appkey", microblogKeyB()}, {"pic", item.imageUrl}, {"title", withLink(item.message, item.url)}});
}

// The link is taken out of the description because it travels separately as "url".
QUrl messenger(const LQSharingItem& item) {
    return page(u"https://%1/widget/shareqq/index.html"_s.arg(LQServiceSettings::messengerShareHost),
                {{"url", item.url},
                 {"desc", withLink(item.message, {})},
                 {"title", item.title},
                 {"summary", item.subtitle},
                 {"pics", item.imageUrl},
                 {"flash", {}},
                 {"site", item.fromApp},
                 {"style", u"201"_s},
                 {"width", u"32"_s},
                 {"height", u"32"_s}});
}

QUrl space(const LQSharingItem& item, const QString& link) {
    return page(u"https://%1/cgi-bin/qzshare/cgi_qzshare_onekey"_s.arg(LQServiceSettings::spaceShareHost),
                {{"url", link},
                 {"desc", withLink(item.message, {})},
                 {"title", item.title},
                 {"summary", item.subtitle},
                 {"pics", item.imageUrl}});
}

QString withLink(const QString& message, const QString& link) {
    const qsizetype start = message.indexOf("http"_L1);
    if (start < 0)
        return message;
    const qsizetype end = message.indexOf(u' ', start);
    return message.left(start) + link + (end < 0 ? QString() : message.mid(end));
}

bool needsShortLink(const QString& url) {
    return url.contains(LQServiceSettings::webDomain);
}

QUrl shortLinkRequest(const QString& key, const QString& url) {
    const QUrl development = LQServiceSettings::developmentService();
    const QString base =
        development.isEmpty() ? u"http://"_s + LQServiceSettings::microblogApiHost : development.toString();
    return page(base + u"/short_url/shorten.json"_s, {{"source", key}, {"url_long", url}});
}

// Expects an array and takes "url_short" from its first object. Malformed JSON or an empty array
// passes through as empty values and ends as a null string.
QString shortLinkFrom(const QByteArray& answer) {
    return QJsonDocument::fromJson(answer).array().at(0).toObject()["url_short"_L1].toString();
}

QString microblogKeyA() {
    return setting("share.microblog.key_a", LQServiceSettings::microblogKeyA);
}

QString microblogKeyB() {
    return setting("share.microblog.key_b", LQServiceSettings::microblogKeyB);
}

} // namespace SharePages
