/*
 * Builds one web engine on first demand and hands the same instance to every later caller, with
 * its storage, cache folder, user agent and request hooks fixed at load. Cookies that the engine
 * reports pass through a check that picks out the one naming the preload group. The cache folder
 * can be thrown away as a whole, which has to happen before that first demand.
 */
#include "WebProfile.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Bridge/WebView/PontelWebPage.h"
#include "LocalResources.h"
#include "PageStyle.h"
#include "WebCache/LQWebPreloadService.h"
#include "platform/Paths.h"

#include <QCoreApplication>
#include <QDir>
#include <QNetworkCookie>
#include <QTemporaryDir>
#include <QThreadPool>

using namespace Qt::StringLiterals;

namespace WebProfile {

static QString cachePath() {
    return platform::paths::caches() + u"/Web"_s;
}

static void followPartnerCookie(const QNetworkCookie& cookie) {
    const QString domain = cookie.domain();
    const QString host = u'.' + LQServiceSettings::partnerSiteHost;
    // Both sides get a leading dot so that only whole labels match: for the host ".x.ab" a cookie
    // of "ab" becomes ".ab" and fits, while "b" becomes ".b" and does not.
    if (cookie.name() == "abt" && host.endsWith(domain.startsWith(u'.') ? domain : u'.' + domain))
        LQWebPreloadService::setTargetGroup(QString::fromUtf8(cookie.value()));
}

void removeCache() {
    QTemporaryDir rubbish(platform::paths::caches() + u"/Web-XXXXXX"_s);
    // Renaming within the same parent folder is quick however large the cache is, and frees the
    // path at once. If it fails, as when there is no cache yet, the temporary folder removes
    // itself on return.
    if (!rubbish.isValid() || !QDir().rename(cachePath(), rubbish.filePath(u"cache"_s)))
        return;
    // Without this the destructor would delete the whole tree here, and the caller would wait for
    // it.
    rubbish.setAutoRemove(false);
    QThreadPool::globalInstance()->start([path = rubbish.path()] { QDir(path).removeRecursively(); });
}

namespace {

struct Engine {
    Engine()
        : engine(platform::WebEngine::load(
              {.storagePath = platform::paths::clientApplicationSupport() + u"/Web"_s,
               .cachePath = cachePath(),
               .userAgentSuffix = u" UlvoApp(PL-Mac/%1)"_s.arg(QCoreApplication::applicationVersion()),
               .acceptLanguage = u"zh-CN,zh,en"_s, // the client's own
               .schemes = LQWebViewResourceFilter::schemes(),
               .replacePart = LQWebViewResourceFilter::replacePart,
               .cookieAdded = followPartnerCookie})) {
        PontelWebPage::installScripts(*engine);
        PageStyle::install(*engine, followsStyle);
    }

    const std::unique_ptr<platform::WebEngine> engine;
    // Declared after the engine, so destroyed before it: what is tied to this object ends while
    // the engine still exists.
    QObject followsStyle;
};

} // namespace

platform::WebEngine& shared() {
    static Engine* shared = nullptr;
    if (!shared) {
        shared = new Engine;
        // Routines run in reverse: after those of whoever shows pages, before the engine's own.
        qAddPostRoutine([] { delete std::exchange(shared, nullptr); });
    }
    return *shared->engine;
}

QWidget* plainView(const QUrl& url) {
    return shared().makePlainView(url);
}

} // namespace WebProfile
