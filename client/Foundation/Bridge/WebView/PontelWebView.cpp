#include "PontelWebView.h"

#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "PontelWebPage.h"

#include <QVBoxLayout>
#include <QWebEngineView>

PontelWebView::PontelWebView(QWebEngineProfile& profile, PontelWebViewDelegate& delegate, QWidget* parent)
    : QWidget(parent), m_view(new QWebEngineView(this)), m_page(std::make_unique<PontelWebPage>(profile)) {
    static quint64 last = 0;
    m_uuid = QString::number(++last);
    m_page->shouldStartLoad = [this, &delegate](const PontelRequest& request) {
        return delegate.shouldStartLoad(*this, request);
    };
    m_view->setPage(m_page.get());
    m_view->setAcceptDrops(false); // files are for the window
    m_view->setContextMenuPolicy(Qt::NoContextMenu);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
    setFocusProxy(m_view);
    connect(m_page.get(), &PontelWebPage::styleRequested, this, &PontelWebView::styleRequested);
    connect(m_page.get(), &QWebEnginePage::loadProgress, this,
            [this](int percent) { emit loadProgressed(percent / 100.0); });
    LQHybridCommandExecutor::registerWebView(*this);
}

PontelWebView::~PontelWebView() {
    LQHybridEventCenter::sharedInstance().unsubscribeAll(m_uuid);
    delete m_view; // before its page
}

void PontelWebView::load(const QUrl& url) {
    m_page->load(url);
}

void PontelWebView::loadHTMLString(const QByteArray& html, const QUrl& url) {
    m_page->setDocument(html, url);
}

void PontelWebView::reload() {
    m_page->triggerAction(QWebEnginePage::Reload);
}

void PontelWebView::evaluateJavaScript(const QString& script,
                                       std::function<void(const QVariant&)> completion) {
    if (completion)
        m_page->runJavaScript(script, completion);
    else
        m_page->runJavaScript(script);
}

QUrl PontelWebView::documentUrl() const {
    return m_page->documentUrl();
}
