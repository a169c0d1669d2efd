#include "LQWebViewController.h"

#include "Bridge/WebView/PontelWebPage.h"
#include "Pages/Profile/WebProfile.h"
#include "Shell/HostedPages.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Shell/Rewrite/LQRewriteChain.h"
#include "UnreachablePageView.h"
#include "WebCache/LQWebPreloadService.h"
#include "Widgets/HUD/LQSpinner.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// The engine passes a page's content on as an address, which may have 2 MB once encoded.
constexpr qsizetype largestInstalledPage = 1'400'000;

constexpr int spinnerDelay = 500; // most pages are there sooner, and a flash of it would only disturb

constexpr int foreignCommandPause = 1000;

constexpr int deathPause = 60'000; // a page that dies again within it would hardly live the third time

} // namespace

LQWebViewController::LQWebViewController() : LQTrackedPage(this) {
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
}

void LQWebViewController::createWebViewIfNeeded() {
    if (webView_)
        return;
    webView_ = new PontelWebView(WebProfile::shared(), *this, this);
    layout()->addWidget(webView_);
    setFocusProxy(webView_);
    showGround();
    unreachable_ = new UnreachablePageView(this);
    connect(unreachable_, &UnreachablePageView::retry, this, &LQWebViewController::reloadDocument);
    connect(webView_, &PontelWebView::loadingChanged, this, &LQWebViewController::showLoading);
    connect(webView_, &PontelWebView::documentChanged, this, &LQWebViewController::showGround);
    spinner_ = new LQSpinner(this);
    spinner_->hide();
    connect(webView_, &PontelWebView::styleRequested, this, &LQWebViewController::updateWebStyle);
    platform::NotificationCenter::defaultCenter().addObserver(this, LQStyleDidChangeNotification,
                                                              [this](const auto&) { updateWebStyle(); });
}

void LQWebViewController::showLoading(platform::WebPageDelegate::Loading state) {
    using Delegate = platform::WebPageDelegate;
    if (state == Delegate::Started)
        return patience_.start(spinnerDelay, this);
    patience_.stop();
    spinner_->hide();
    unreachable_->showWords(true);
    if (state == Delegate::Stopped)
        return;
    if (state == Delegate::Died && isVisible() &&
        !(lastDeath_.isValid() && lastDeath_.elapsed() < deathPause)) {
        lastDeath_.start();
        // Once the other pages of that process have gone, too.
        QTimer::singleShot(0, this, &LQWebViewController::reloadDocument);
        return;
    }
    const bool failed = state == Delegate::Failed || state == Delegate::Died;
    showUnreachable(failed);
    if (failed || !HostedPages::contains(webView_->documentUrl()))
        return;
    webView_->evaluateJavaScript(u"!!window.pontelScriptFailed && !window.LqHybrid"_s,
                                 [self = QPointer(this)](const QVariant& isEmpty) {
                                     if (self && isEmpty.toBool())
                                         self->showUnreachable(true);
                                 });
}

void LQWebViewController::showUnreachable(bool visible) {
    layOut();
    unreachable_->setVisible(visible);
    unreachable_->raise();
}

bool LQWebViewController::isUnreachable() const {
    return unreachable_ && !unreachable_->isHidden();
}

void LQWebViewController::timerEvent(QTimerEvent*) {
    patience_.stop();
    layOut();
    spinner_->setColor(LQStyle::currentStyle()->CB1);
    spinner_->show();
    spinner_->raise();
    unreachable_->showWords(false);
}

void LQWebViewController::layOut() {
    if (!webView_)
        return;
    unreachable_->setGeometry(rect());
    spinner_->resize(spinner_->sizeHint());
    spinner_->move(rect().center() - spinner_->rect().center());
}

void LQWebViewController::resizeEvent(QResizeEvent* event) {
    LQPrimaryBackgroundView::resizeEvent(event);
    layOut();
}

// Pages see the window's ground through them. Really transparent ones the
// engine would draw over everything, the bars too. Pages of other sites know neither
// the bars nor the client's colours: they lie between the bars, on white.
void LQWebViewController::showGround() {
    const auto style = LQStyle::currentStyle();
    const QUrl document = webView_->documentUrl();
    const bool isForeign = !document.isEmpty() && !HostedPages::isTrusted(document);
    webView_->setBackgroundColor(isForeign ? QColor(Qt::white) : style->CC1);
    layout()->setContentsMargins(isForeign ? style->safeAreaInsets.toMargins() : QMargins());
}

void LQWebViewController::updateWebStyle() {
    showGround();
    webView_->evaluateJavaScript(LQStyle::currentStyle()->webStyleJS());
}

void LQWebViewController::loadRequest(const QUrl& url) {
    createWebViewIfNeeded();
    webView_->load(url);
}

void LQWebViewController::runLater(const QString& command, const QVariantMap& param) const {
    platform::runOnMainThread([command, param] { LQShell::sharedInstance().exec(command, param); });
}

bool LQWebViewController::mayRun(const LQCommandURL& command, const PontelRequest& request) {
    if (!LQShell::sharedInstance().canExec(command.alias) &&
        !LQRewriteChain::sharedInstance().rewrite(command.text))
        return false;
    if (HostedPages::isTrusted(webView_->documentUrl()))
        return true;
    const bool isLink = command.scheme().compare("pelora"_L1, Qt::CaseInsensitive) == 0;
    const bool isSoon = lastForeignCommand_.isValid() && lastForeignCommand_.elapsed() < foreignCommandPause;
    if (!isLink || !request.isUserClick || isSoon)
        return false;
    lastForeignCommand_.start();
    return true;
}

bool LQWebViewController::shouldStartLoad(PontelWebView& view, const PontelRequest& request) {
    const QUrl url(request.address);
    const QVariantMap sender{{u"_webViewId"_s, view.uuid()}, {u"_document"_s, view.documentNumber()}};
    if (url.scheme() != "http"_L1 && url.scheme() != "https"_L1) {
        const auto command = LQCommandURL::parse(request.address);
        if (command && mayRun(*command, request))
            runLater(request.address, sender);
        return false;
    }
    // A frame may run what its page may.
    if (!request.isMainFrame)
        return HostedPages::isTrusted(url) || !HostedPages::isTrusted(view.documentUrl());
    ++navigation_;
    if (std::exchange(networkPage_, {}) == url)
        return true;
    if (LQShell::sharedInstance().canRewrite(request.address)) {
        runLater(request.address, sender);
        return false;
    }
    if (!shouldLoadPage(url, request.navigation == platform::WebPageDelegate::Reload))
        return false;
    if (!LQWebPreloadService::isResourceInstalled(url) && !LQWebPreloadService::isInstalling())
        return true;
    placeInstalledPage(url);
    return false;
}

void LQWebViewController::placeInstalledPage(const QUrl& url) {
    LQWebPreloadService::resourceContentForURL(url, this, [this, url, asked = navigation_](const auto& page) {
        if (asked != navigation_)
            return;
        if (page && !page->data.trimmed().isEmpty() && page->data.size() <= largestInstalledPage)
            return webView_->loadHTMLString(page->data, url);
        networkPage_ = url;
        webView_->load(url);
    });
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
    return url_.isEmpty() ? QVariantMap() : QVariantMap{{u"url"_s, url_}};
}
