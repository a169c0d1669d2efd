#include "LQWebViewController.h"

#include "Bridge/WebView/PontelWebPage.h"
#include "Neighbours/Neighbours.h"
#include "Pages/Profile/WebProfile.h"
#include "Shell/HostedPages.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Shell/Rewrite/LQRewriteChain.h"
#include "UnreachablePageView.h"
#include "Widgets/HUD/LQSpinner.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

#include <QVBoxLayout>
#include <QWebEngineLoadingInfo>
#include <QWebEngineView>

using namespace Qt::StringLiterals;

namespace {

// The engine passes a page's content on as an address, which may have 2 MB once encoded.
constexpr qsizetype largestInstalledPage = 1'400'000;

constexpr int spinnerDelay = 500; // most pages are there sooner, and a flash of it would only disturb

constexpr int foreignCommandPause = 1000;

} // namespace

LQWebViewController::LQWebViewController() : LQTrackedPage(this) {
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
}

void LQWebViewController::createWebViewIfNeeded() {
    if (m_webView)
        return;
    m_webView = new PontelWebView(WebProfile::shared(), *this, this);
    layout()->addWidget(m_webView);
    setFocusProxy(m_webView);
    showGround();
    m_unreachable = new UnreachablePageView(this);
    connect(m_unreachable, &UnreachablePageView::retry, this, &LQWebViewController::reloadDocument);
    connect(m_webView->providerWebView().page(), &QWebEnginePage::loadingChanged, this,
            &LQWebViewController::showLoading);
    m_spinner = new LQSpinner(this);
    m_spinner->hide();
    connect(m_webView, &PontelWebView::styleRequested, this, &LQWebViewController::updateWebStyle);
    platform::NotificationCenter::defaultCenter().addObserver(this, LQStyleDidChangeNotification,
                                                              [this](const auto&) { updateWebStyle(); });
}

void LQWebViewController::showLoading(const QWebEngineLoadingInfo& loading) {
    if (loading.status() == QWebEngineLoadingInfo::LoadStartedStatus)
        return m_patience.start(spinnerDelay, this);
    m_patience.stop();
    m_spinner->hide();
    // A page that stays away because the client refused or left it is no failure.
    constexpr int aborted = -3;
    const bool failed =
        loading.status() == QWebEngineLoadingInfo::LoadFailedStatus && loading.errorCode() != aborted;
    if (!failed && loading.status() != QWebEngineLoadingInfo::LoadSucceededStatus)
        return;
    layOut();
    m_unreachable->setVisible(failed);
    m_unreachable->raise();
}

void LQWebViewController::timerEvent(QTimerEvent*) {
    m_patience.stop();
    layOut();
    m_spinner->setColor(LQStyle::currentStyle()->CB1);
    m_spinner->show();
    m_spinner->raise();
}

void LQWebViewController::layOut() {
    if (!m_webView)
        return;
    m_unreachable->setGeometry(rect());
    m_spinner->resize(m_spinner->sizeHint());
    m_spinner->move(rect().center() - m_spinner->rect().center());
}

void LQWebViewController::resizeEvent(QResizeEvent* event) {
    LQPrimaryBackgroundView::resizeEvent(event);
    layOut();
}

// Pages see the window's ground through them. Really transparent ones the
// engine would draw over everything, the bars too.
void LQWebViewController::showGround() {
    m_webView->providerWebView().page()->setBackgroundColor(LQStyle::currentStyle()->CC1);
}

void LQWebViewController::updateWebStyle() {
    showGround();
    m_webView->evaluateJavaScript(LQStyle::currentStyle()->webStyleJS());
}

void LQWebViewController::loadRequest(const QUrl& url) {
    createWebViewIfNeeded();
    m_webView->load(url);
}

void LQWebViewController::runLater(const QString& command, const QVariantMap& param) const {
    platform::runOnMainThread([command, param] { LQShell::sharedInstance().exec(command, param); });
}

bool LQWebViewController::mayRun(const LQCommandURL& command, const PontelRequest& request) {
    if (!LQShell::sharedInstance().canExec(command.alias) &&
        !LQRewriteChain::sharedInstance().rewrite(command.text))
        return false;
    if (HostedPages::isTrusted(m_webView->documentUrl()))
        return true;
    const bool isLink = command.scheme().compare("pelora"_L1, Qt::CaseInsensitive) == 0;
    const bool isSoon =
        m_lastForeignCommand.isValid() && m_lastForeignCommand.elapsed() < foreignCommandPause;
    if (!isLink || !request.isUserClick || isSoon)
        return false;
    m_lastForeignCommand.start();
    return true;
}

bool LQWebViewController::shouldStartLoad(PontelWebView& view, const PontelRequest& request) {
    const QUrl url(request.address);
    const QVariantMap sender{{u"_webViewId"_s, view.uuid()}};
    if (url.scheme() != "http"_L1 && url.scheme() != "https"_L1) {
        const auto command = LQCommandURL::parse(request.address);
        if (command && mayRun(*command, request))
            runLater(request.address, sender);
        return false;
    }
    // A frame may run what its page may.
    if (!request.isMainFrame)
        return HostedPages::isTrusted(url) || !HostedPages::isTrusted(view.documentUrl());
    if (LQShell::sharedInstance().canRewrite(request.address)) {
        runLater(request.address, sender);
        return false;
    }
    return shouldLoadPage(url, request.isReload) && !placeInstalledPage(url);
}

bool LQWebViewController::placeInstalledPage(const QUrl& url) {
    const PackageNeighbour& packages = *Neighbours::all().packages;
    if (!packages.isResourceInstalled(url))
        return false;
    const auto content = packages.resourceContentForURL(url);
    if (!content || content->size() > largestInstalledPage)
        return false;
    platform::runOnMainThreadAfter(std::chrono::milliseconds(0), this,
                                   [this, url, html = *content] { m_webView->loadHTMLString(html, url); });
    return true;
}

QString LQWebViewController::pageNameForUrl(const QUrl& url) {
    static const QHash<QString, QString> names{{u"index"_s, u"homerecommend"_s},
                                               {u"album"_s, u"albumlist"_s},
                                               {u"album-detail"_s, u"albumdetail"_s},
                                               {u"artist"_s, u"artistlist"_s},
                                               {u"artist-detail"_s, u"artistdetail"_s},
                                               {u"playlist"_s, u"collectlist"_s},
                                               {u"playlist-detail"_s, u"collectdetail"_s},
                                               {u"local-song"_s, u"localsong"_s},
                                               {u"recentplay"_s, u"recentplayrecord"_s},
                                               {u"collect"_s, u"favsong"_s},
                                               {u"toplist"_s, u"ranklist"_s},
                                               {u"toplist-detail"_s, u"rankdetail"_s}};
    const QString identifier = HostedPages::identifierOf(url);
    return names.value(identifier, identifier);
}

QVariantMap LQWebViewController::trk_pageParams() const {
    return m_url.isEmpty() ? QVariantMap() : QVariantMap{{u"url"_s, m_url}};
}
