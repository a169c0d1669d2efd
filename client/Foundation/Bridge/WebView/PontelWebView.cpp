/*
 * A widget around one web page, which it owns and to which it passes loading and history calls.
 * Requests to navigate go from the page to the delegate, and the page's signals go on to the
 * widget's own. The view's id links it to the event center and the command executor; each new
 * document, and the end of the view, clears the subscriptions held under that id.
 */
#include "PontelWebView.h"

#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "PontelWebPage.h"
#include "Shell/HostedPages.h"

#include <QKeyEvent>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

PontelWebView::PontelWebView(platform::WebEngine& engine, PontelWebViewDelegate& delegate, QWidget* parent)
    : QWidget(parent), page_(std::make_unique<PontelWebPage>(engine, this)) {
    static quint64 last = 0;
    // Counts up from 1 and is not reused in a run, so an id kept from a view that has gone can't
    // reach a newer one.
    uuid_ = QString::number(++last);
    // The delegate is held by reference and must live as long as the page can ask. The address is
    // stored before the question, so it is there during the call and stays even when the answer is
    // no.
    page_->shouldStartLoad = [this, &delegate](const PontelRequest& request) {
        request_ = request.address;
        return delegate.shouldStartLoad(*this, request);
    };
    QWidget* const view = &providerWebView();
    view->setAcceptDrops(false); // files are for the window
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(view);
    setFocusProxy(view);
    // Subscriptions belong to the document that made them, not to the view. The number goes up and
    // the old subscriptions go before the signal, so its listeners find the new state.
    connect(page_.get(), &PontelWebPage::documentChanged, this, [this] {
        ++documentNumber_;
        LQHybridEventCenter::sharedInstance().unsubscribeAll(uuid_);
        emit documentChanged();
    });
    connect(page_.get(), &PontelWebPage::styleRequested, this, &PontelWebView::styleRequested);
    connect(page_.get(), &PontelWebPage::loadingChanged, this, &PontelWebView::loadingChanged);
    connect(page_.get(), &PontelWebPage::loadProgressed, this, &PontelWebView::loadProgressed);
    LQHybridCommandExecutor::registerWebView(*this);
}

PontelWebView::~PontelWebView() {
    LQHybridEventCenter::sharedInstance().unsubscribeAll(uuid_);
}

bool PontelWebView::event(QEvent* event) {
    // What the page leaves to the client's shortcuts; text fields in it speak up for themselves.
    if (event->type() == QEvent::ShortcutOverride && page_->isOnButton()) {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        // Only plain Space; with Shift or Ctrl it stays available to shortcuts. Accepting the
        // override makes Qt deliver the key as an ordinary press instead of firing a shortcut.
        if (key.key() == Qt::Key_Space && !key.modifiers()) {
            event->accept();
            return true;
        }
    }
    return QWidget::event(event);
}

void PontelWebView::load(const QUrl& url) {
    page_->page().load(url);
}

void PontelWebView::loadHTMLString(const QByteArray& html, const QUrl& url) {
    // Markup of nothing but white space is ignored and the present page stays. loadData refuses
    // only empty data, so a single space would pass there.
    if (!html.trimmed().isEmpty())
        loadData(html, u"text/html;charset=UTF-8"_s, url);
}

void PontelWebView::loadData(const QByteArray& data, const QString& type, const QUrl& url) {
    if (!data.isEmpty())
        page_->setDocument(data, type, url);
}

void PontelWebView::reload() {
    page_->page().reload();
}

void PontelWebView::stopLoading() {
    page_->page().stop();
}

void PontelWebView::goBack() {
    page_->page().goBack();
}

void PontelWebView::goForward() {
    page_->page().goForward();
}

bool PontelWebView::canGoBack() const {
    return page_->page().canGoBack();
}

bool PontelWebView::canGoForward() const {
    return page_->page().canGoForward();
}

bool PontelWebView::isLoading() const {
    return page_->page().isLoading();
}

void PontelWebView::evaluateJavaScript(const QString& script,
                                       std::function<void(const QVariant&)> completion) {
    page_->page().run(script, completion);
}

void PontelWebView::tellPage(const QString& script) {
    // Tested at the moment of sending, since the view may have moved to another site after it
    // subscribed. The script is then dropped without a word; evaluateJavaScript itself makes no
    // such test.
    if (HostedPages::isTrusted(documentUrl()))
        evaluateJavaScript(script);
}

QWidget& PontelWebView::providerWebView() const {
    return page_->page().view();
}

void PontelWebView::setBackgroundColor(const QColor& color) {
    page_->page().setBackgroundColor(color);
}

QUrl PontelWebView::documentUrl() const {
    return page_->documentUrl();
}
