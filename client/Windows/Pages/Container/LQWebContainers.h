#pragma once

#include "LQWebViewController.h"

class LQVisitHistoryLogger;

// Shows any page. Links load in place and enter the history.
class LQWebContainer : public LQWebViewController {
    Q_OBJECT
public:
    explicit LQWebContainer(LQVisitHistoryLogger& history) : history_(history) {}

    using LQWebViewController::loadRequest;
    void reloadDocument() override; // the page on show

private:
    bool shouldLoadPage(const QUrl& url, bool isReload) override;
    void trackReplacePage(const QUrl& url);

    LQVisitHistoryLogger& history_;
};

// Shows the page of one sidebar entry. Links to other pages open elsewhere.
class LQSingleDocumentWebContainer : public LQWebViewController {
    Q_OBJECT
public:
    explicit LQSingleDocumentWebContainer(const QUrl& documentUrl);

    const QUrl& rootUrl() const { return rootUrl_; }
    void reloadDocument() override; // the entry's page; also loads it the first time

private:
    bool shouldLoadPage(const QUrl& url, bool isReload) override;

    const QUrl rootUrl_;
};
