#include "LQWebContainers.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Base/Utils/LQURLUtils.h"
#include "LQVisitHistoryLogger.h"
#include "PageFiles.h"
#include "Pages/LQWebContainerFactory.h"
#include "Shell/HostedPages.h"
#include "Shell/LQCommandURL.h"
#include "Statistics/LQStatistics.h"

using namespace Qt::StringLiterals;

void LQWebContainer::reloadDocument() {
    if (webView())
        webView()->reload();
}

bool LQWebContainer::shouldLoadPage(const QUrl& url, bool isReload) {
    const int row = LQWebContainerFactory::sharedInstance().sidebar().rowOf(url);
    if (row >= 0) {
        runLater(u"lqcommand://tab"_s, {{u"index"_s, row}, {u"logHistory"_s, true}});
        return false;
    }
    if (!isReload && !LQFlag(LQURLUtils::parameters(url).value(u"stopLogHistory"_s)))
        history_.logVisit(url);
    trackReplacePage(url);
    return true;
}

void LQWebContainer::trackReplacePage(const QUrl& next) {
    if (next == url())
        return;
    trk_trackPageDisappear();
    setUrl(next);
    LQStatistics::markNextPageShowFromControl(u"h5.href"_s);
    trk_trackPageAppear();
}

LQSingleDocumentWebContainer::LQSingleDocumentWebContainer(const QUrl& documentUrl) : rootUrl_(documentUrl) {
    setUrl(documentUrl);
}

void LQSingleDocumentWebContainer::reloadDocument() {
    loadRequest(rootUrl_);
}

bool LQSingleDocumentWebContainer::shouldLoadPage(const QUrl& url, bool) {
    if (isPageFile(url) || HostedPages::hostBelongsTo(url.host(), LQServiceSettings::contentHostDomain))
        return true;
    setUrl(url);
    if (LQURLUtils::withOutParameters(url) == LQURLUtils::withOutParameters(rootUrl_))
        return true;
    const int row = LQWebContainerFactory::sharedInstance().sidebar().rowOf(url);
    if (row >= 0)
        runLater(u"lqcommand://tab"_s, {{u"index"_s, row}, {u"logHistory"_s, true}});
    else
        runLater(u"lqcommand://goto"_s,
                 {{u"url"_s, url}, {u"logHistory"_s, true}, {u"source"_s, u"h5.href"_s}});
    return false;
}
