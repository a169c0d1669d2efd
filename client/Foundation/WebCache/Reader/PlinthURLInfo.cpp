/*
 * Turns an address into the app and file that serve it, or the reason why the app can't.
 * infoWithURL first looks up the digest of the normalized address, then an app by address prefix,
 * whose mapping URL is cut off to leave the path in the package. No info means that the address is
 * not an app's; an info that is still Network carries an error. parseCombo splits a combined
 * address into ones that infoWithURL takes one by one.
 */
#include "PlinthURLInfo.h"

#include "WebCache/PlinthError.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

QString withoutQueryAndFragment(const QString& url) {
    for (qsizetype i = 0; i < url.size(); ++i) {
        if (url[i] == u'#')
            return url.left(i);
        if (url[i] != u'?')
            continue;
        if (i + 1 == url.size() || url[i + 1] != u'?')
            return url.left(i);
        ++i;
    }
    return url;
}

QString withoutScheme(const QString& url) {
    if (url.startsWith("//"_L1))
        return url;
    const auto end = std::ranges::find_if(url, [](QChar c) { return u":/?#"_s.contains(c); });
    const qsizetype scheme = end - url.begin();
    return scheme > 0 && scheme < url.size() && *end == u':' ? url.mid(scheme + 1) : u"//"_s + url;
}

// Why an app can't serve anything now.
std::optional<LQError> checkAppInstalled(const PlinthAppConfig& app) {
    if (!app.isInstalled()) {
        if (app.status == PlinthAppConfig::Ignored)
            return plinthError(PlinthIgnored, u"App ignored: "_s + app.name);
        if (app.isDeleted())
            return plinthError(PlinthMarkedDelete, u"App marked delete: "_s + app.name);
        return plinthError(PlinthNotInstalled, u"App not installed: "_s + app.name);
    }
    if (app.updateType() == PlinthAppConfig::Online)
        return plinthError(PlinthForceOnline, u"App force online: "_s + app.name);
    // The types not named here go on serving an older installed version until the new one is in
    // place.
    if (app.updateType() == PlinthAppConfig::Force && app.installedSeq != app.seq)
        return plinthError(PlinthNotNewest, u"App not newest: "_s + app.name);
    return {};
}

PlinthURLInfo::FromType fromTypeOf(const PlinthAppConfig& app) {
    switch (app.type()) {
    case PlinthAppConfig::Plinth1:
        return PlinthURLInfo::Plinth1;
    case PlinthAppConfig::Plinth2:
        return PlinthURLInfo::Plinth2;
    case PlinthAppConfig::MiniApp:
        return PlinthURLInfo::MiniApp;
    default:
        return PlinthURLInfo::PackageApp;
    }
}

} // namespace

QString PlinthURLInfo::normalUrl(const QString& url) {
    return withoutScheme(withoutQueryAndFragment(url));
}

std::optional<PlinthURLInfo> PlinthURLInfo::infoWithURL(const PlinthStore& store, const QString& url) {
    if (url.isEmpty())
        return {};
    PlinthURLInfo info;
    info.url = normalUrl(url);
    const auto packages = store.packages.current();
    // Apps of the first generation name their files by the digest of the address.
    const QString digest = QZVUtils::md5WithData("http:" + info.url.toUtf8());
    // The digest is made with http: whatever the scheme was, so http and https addresses find the
    // same file. When several apps hold it, the first is taken.
    const QStringList holders = packages->plinthMap.value(digest);
    info.appName = holders.isEmpty() ? store.prefixes()->findAppName(info.url) : holders.first();
    if (info.appName.isEmpty())
        return {};
    const PlinthAppConfig* const app = packages->config.app(info.appName);
    if (!app) {
        info.error = plinthError(PlinthConfigNotFound, u"Config not found: "_s + info.appName);
        return info;
    }
    // Set before the checks, so that reports on an app that can't serve still name its version.
    info.seq = app->installedSeq;
    info.metriva = app->metriva;
    info.error = checkAppInstalled(*app);
    if (info.error)
        return info;
    if (!holders.isEmpty()) {
        // Again the address the digest was made of; the file itself is named by the digest alone.
        info.url = u"http:"_s + info.url;
        info.originPath = digest;
    } else if (app->mappingUrl.isEmpty()) {
        info.error = plinthError(PlinthMappingUrlNotFound, u"Mapping URL not found: "_s + info.appName);
        return info;
    } else if (!info.url.startsWith(app->mappingUrl)) {
        info.error =
            plinthError(PlinthMappingUrlNotMatch,
                        u"Mapping URL not match: %1, %2, %3"_s.arg(info.appName, app->mappingUrl, info.url));
        return info;
    } else {
        // With //h/app/ as mapping URL, //h/app/img/a%20b.png gives img/a b.png. Decoded before
        // the checks, so that they judge the name the file is opened by.
        info.originPath = QUrl::fromPercentEncoding(info.url.mid(app->mappingUrl.size()).toUtf8());
        const bool isInFolder = std::ranges::any_of(
            app->folders, [&](const QString& folder) { return info.originPath.startsWith(folder); });
        // An address that leads out of the package is the network's.
        if ((!app->folders.isEmpty() && !isInFolder) || !isSafeRelativePath(info.originPath))
            return {};
    }
    info.folder = store.appInnerPath(*app);
    // Set last: the early returns above rely on the info still being Network.
    info.fromType = fromTypeOf(*app);
    return info;
}

QString PlinthURLInfo::getMimeTypeWithPath(const QString& path) {
    static const QHash<QString, QString> types{{u"css"_s, u"text/css"_s},
                                               {u"gif"_s, u"image/gif"_s},
                                               {u"htm"_s, u"text/html"_s},
                                               {u"html"_s, u"text/html"_s},
                                               {u"ico"_s, u"image/x-icon"_s},
                                               {u"icon"_s, u"image/x-icon"_s},
                                               {u"js"_s, u"application/x-javascript"_s},
                                               {u"jpg"_s, u"image/jpeg"_s},
                                               {u"jpeg"_s, u"image/jpeg"_s},
                                               {u"mp3"_s, u"audio/mpeg"_s},
                                               {u"manifest"_s, u"text/cache-manifest"_s},
                                               {u"png"_s, u"image/png"_s},
                                               {u"pdf"_s, u"application/pdf"_s},
                                               {u"svg"_s, u"image/svg+xml"_s},
                                               {u"swf"_s, u"application/x-shockwave-flash"_s},
                                               {u"txt"_s, u"text/plain"_s},
                                               {u"wav"_s, u"audio/x-wav"_s},
                                               {u"webp"_s, u"image/webp"_s}};
    // What follows the last dot, so js for //h/a.min.JS. A query must be cut off before, or it
    // would count as part of the ending.
    return types.value(path.section(u'.', -1).toLower());
}

QStringList PlinthURLInfo::parseCombo(const QString& url) {
    const qsizetype list = url.indexOf("??"_L1);
    if (list < 0)
        return {};
    static const auto withoutSlashes = [](QString text, bool atEnd) {
        // chop() returns nothing and remove() a reference; the cast to void lets both be arms of
        // one expression.
        while (atEnd ? text.endsWith(u'/') : text.startsWith(u'/'))
            atEnd ? text.chop(1) : void(text.remove(0, 1));
        return text;
    };
    const QString base = withoutSlashes(url.left(list), true) + u'/';
    QStringList parts = url.mid(list + 2).split(u',');
    for (QString& part : parts)
        part = base + withoutSlashes(part, false);
    return parts;
}
