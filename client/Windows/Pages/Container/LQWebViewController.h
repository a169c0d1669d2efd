#pragma once

#include "Bridge/WebView/PontelWebView.h"
#include "Statistics/LQTrackedPage.h"
#include "Widgets/Base/LQView.h"

#include <QBasicTimer>
#include <QElapsedTimer>

class LQSpinner;
class UnreachablePageView;
struct LQCommandURL;

// A place for hosted pages: gives them the client's style and decides where
// their links lead. Pages of the service may run every command, and hold no
// frames of others; other pages have "pelora" links that the user clicks, one a
// second.
class LQWebViewController : public LQPrimaryBackgroundView,
                            public LQTrackedPage,
                            protected PontelWebViewDelegate {
    Q_OBJECT
public:
    LQWebViewController();

    // The page on show; what usage statistics count.
    QUrl url() const { return url_; }
    void setUrl(const QUrl& url) { url_ = url; }

    // Null until the first page is loaded: a view is dear.
    PontelWebView* webView() const { return webView_; }
    virtual void reloadDocument() = 0;
    bool isUnreachable() const; // the page could not be loaded

    QString trk_pageName() const override { return pageNameForUrl(url_); }
    QVariantMap trk_pageParams() const override;
    // Null for addresses that are no hosted page.
    static QString pageNameForUrl(const QUrl& url);

protected:
    void loadRequest(const QUrl& url);
    // Of a whole page, by http or https.
    virtual bool shouldLoadPage(const QUrl& url, bool isReload) = 0;
    // On a later turn: the page that asks may not survive the command.
    void runLater(const QString& command, const QVariantMap& param) const;

    void resizeEvent(QResizeEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    bool shouldStartLoad(PontelWebView& view, const PontelRequest& request) final;
    bool mayRun(const LQCommandURL& command, const PontelRequest& request);
    void placeInstalledPage(const QUrl& url);
    void createWebViewIfNeeded();
    void showGround();
    void showLoading(platform::WebPageDelegate::Loading state);
    void showUnreachable(bool visible);
    void layOut();
    void updateWebStyle();

    QUrl url_;
    PontelWebView* webView_ = nullptr;
    UnreachablePageView* unreachable_ = nullptr;
    LQSpinner* spinner_ = nullptr;
    QUrl networkPage_;   // installed, but to be loaded from the network now
    int navigation_ = 0; // counts up: an installed page may come too late
    QElapsedTimer lastForeignCommand_;
    QElapsedTimer lastDeath_; // of the page's process
    QBasicTimer patience_;    // until the spinner appears
};
