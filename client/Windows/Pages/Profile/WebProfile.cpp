#include "WebProfile.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Bridge/WebView/PontelWebPage.h"
#include "LocalResources.h"
#include "PageStyle.h"
#include "WebCache/LQWebPreloadService.h"
#include "platform/Paths.h"

#include <QCoreApplication>
#include <QDir>
#include <QLoggingCategory>
#include <QNetworkCookie>
#include <QTemporaryDir>
#include <QThreadPool>
#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineUrlScheme>
#include <QWebEngineView>

using namespace Qt::StringLiterals;

namespace WebProfile {

static QString cachePath() {
    return platform::paths::caches() + u"/Web"_s;
}

void prepare() {
    // Pages of one site share a process: the next page shows in 70 ms instead
    // of 180, and each further view costs less memory. And a page that fades in
    // is painted at once: the engine would hold its first frame, in which nothing
    // can be seen yet, back for half a second.
    const QByteArray flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS");
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--process-per-site --disable-features=PaintHolding " + flags);

    // Forty lines about graphics at every start; QT_LOGGING_RULES brings them back.
    QLoggingCategory::setFilterRules(u"qt.webenginecontext=false"_s);

    QWebEngineUrlScheme pictures(ImageFileSchemeHandler::scheme);
    pictures.setSyntax(QWebEngineUrlScheme::Syntax::Path);
    pictures.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled);
    QWebEngineUrlScheme::registerScheme(pictures);
    for (const char* name : {PackageSchemeHandler::scheme, PackageSchemeHandler::secureScheme}) {
        QWebEngineUrlScheme packages(name);
        packages.setSyntax(QWebEngineUrlScheme::Syntax::HostAndPort);
        packages.setDefaultPort(name == PackageSchemeHandler::scheme ? 80 : 443);
        packages.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled |
                          QWebEngineUrlScheme::ContentSecurityPolicyIgnored);
        QWebEngineUrlScheme::registerScheme(packages);
    }
}

static void followPartnerCookie(QWebEngineProfile& profile) {
    QObject::connect(profile.cookieStore(), &QWebEngineCookieStore::cookieAdded, &profile,
                     [](const QNetworkCookie& cookie) {
                         const QString domain = cookie.domain();
                         const QString host = u'.' + LQServiceSettings::partnerSiteHost;
                         if (cookie.name() == "abt" &&
                             host.endsWith(domain.startsWith(u'.') ? domain : u'.' + domain))
                             LQWebPreloadService::setTargetGroup(QString::fromUtf8(cookie.value()));
                     });
}

void removeCache() {
    QTemporaryDir rubbish(platform::paths::caches() + u"/Web-XXXXXX"_s);
    if (!rubbish.isValid() || !QDir().rename(cachePath(), rubbish.filePath(u"cache"_s)))
        return;
    rubbish.setAutoRemove(false);
    QThreadPool::globalInstance()->start([path = rubbish.path()] { QDir(path).removeRecursively(); });
}

QWebEngineProfile& shared() {
    static QWebEngineProfile* profile = nullptr;
    if (profile)
        return *profile;
    profile = new QWebEngineProfile(u"Pelora"_s);
    // Routines run in reverse: after those of whoever shows pages, before the engine's own.
    qAddPostRoutine([] { delete std::exchange(profile, nullptr); });
    profile->setPersistentStoragePath(platform::paths::clientApplicationSupport() + u"/Web"_s);
    profile->setCachePath(cachePath());
    profile->setHttpUserAgent(profile->httpUserAgent() +
                              u" UlvoApp(PL-Mac/%1)"_s.arg(QCoreApplication::applicationVersion()));
    profile->setHttpAcceptLanguage(u"zh-CN,zh,en"_s); // the client's own
    profile->setUrlRequestInterceptor(new LQWebViewResourceFilter(profile));
    profile->installUrlSchemeHandler(ImageFileSchemeHandler::scheme, new ImageFileSchemeHandler(profile));
    auto* const packages = new PackageSchemeHandler(profile);
    profile->installUrlSchemeHandler(PackageSchemeHandler::scheme, packages);
    profile->installUrlSchemeHandler(PackageSchemeHandler::secureScheme, packages);
    followPartnerCookie(*profile);
    PontelWebPage::installScripts(*profile);
    PageStyle::install(*profile);
    return *profile;
}

QWidget* plainView(const QUrl& url) {
    auto* const view = new QWebEngineView;
    auto* const page = new QWebEnginePage(&shared(), view);
    page->settings()->setUnknownUrlSchemePolicy(QWebEngineSettings::DisallowUnknownUrlSchemes);
    view->setPage(page);
    view->load(url);
    return view;
}

} // namespace WebProfile
