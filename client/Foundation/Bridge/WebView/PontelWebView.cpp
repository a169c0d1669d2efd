#include "PontelWebView.h"

#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "PontelWebPage.h"

#include <QVBoxLayout>
#include <QWebEngineView>

PontelWebView::PontelWebView(QWebEngineProfile& profile, PontelWebViewDelegate& delegate, QWidget* parent)
    : QWidget(parent), view_(new QWebEngineView(this)), page_(std::make_unique<PontelWebPage>(profile)) {
    static quint64 last = 0;
    uuid_ = QString::number(++last);
    page_->shouldStartLoad = [this, &delegate](const PontelRequest& request) {
        return delegate.shouldStartLoad(*this, request);
    };
    view_->setPage(page_.get());
    view_->setAcceptDrops(false); // files are for the window
    view_->setContextMenuPolicy(Qt::NoContextMenu);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(view_);
    setFocusProxy(view_);
    connect(page_.get(), &PontelWebPage::styleRequested, this, &PontelWebView::styleRequested);
    connect(page_.get(), &QWebEnginePage::loadProgress, this,
            [this](int percent) { emit loadProgressed(percent / 100.0); });
    LQHybridCommandExecutor::registerWebView(*this);
}

PontelWebView::~PontelWebView() {
    LQHybridEventCenter::sharedInstance().unsubscribeAll(uuid_);
    delete view_; // before its page
}

void PontelWebView::load(const QUrl& url) {
    page_->load(url);
}

void PontelWebView::loadHTMLString(const QByteArray& html, const QUrl& url) {
    page_->setDocument(html, url);
}

void PontelWebView::reload() {
    page_->triggerAction(QWebEnginePage::Reload);
}

void PontelWebView::evaluateJavaScript(const QString& script,
                                       std::function<void(const QVariant&)> completion) {
    if (completion)
        page_->runJavaScript(script, completion);
    else
        page_->runJavaScript(script);
}

QUrl PontelWebView::documentUrl() const {
    return page_->documentUrl();
}
