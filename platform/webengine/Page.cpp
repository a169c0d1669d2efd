#include "Page.h"

#include "LifeWatch.h"

#include <QCoreApplication>
#include <QQuickWidget>
#include <QTimer>
#include <QWebEngineContextMenuRequest>
#include <QWebEngineLoadingInfo>
#include <QWebEngineNewWindowRequest>
#include <QWebEngineSettings>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int lastFrames = 300; // until those of a page that was left have come

class AskingPage : public QuietPage {
public:
    AskingPage(QWebEngineProfile& profile, platform::WebPageDelegate& delegate)
        : QuietPage(&profile), delegate_(delegate) {
        // Commands reach acceptNavigationRequest() only as long as their schemes
        // are unknown to the engine.
        settings()->setUnknownUrlSchemePolicy(QWebEngineSettings::AllowAllUnknownUrlSchemes);
        connect(this, &QWebEnginePage::newWindowRequested, this, [this](const auto& request) {
            delegate_.windowRequested(request.requestedUrl(), request.isUserInitiated());
        });
        connect(this, &QWebEnginePage::loadingChanged, this,
                [this](const auto& loading) { delegate_.loadChanged(stateOf(loading)); });
        connect(this, &QWebEnginePage::loadProgress, this,
                [this](int percent) { delegate_.progressed(percent); });
        new LifeWatch(*this);
    }

    void loadAgain(const QUrl& url) {
        reloaded_ = url;
        load(url);
    }

private:
    static platform::WebPageDelegate::Loading stateOf(const QWebEngineLoadingInfo& loading) {
        // A page that stays away because the client refused or left it is no failure.
        constexpr int aborted = -3;
        switch (loading.status()) {
        case QWebEngineLoadingInfo::LoadStartedStatus:
            return platform::WebPageDelegate::Started;
        case QWebEngineLoadingInfo::LoadSucceededStatus:
            return platform::WebPageDelegate::Succeeded;
        case QWebEngineLoadingInfo::LoadFailedStatus:
            return loading.errorCode() == aborted ? platform::WebPageDelegate::Stopped
                                                  : platform::WebPageDelegate::Failed;
        default:
            return platform::WebPageDelegate::Stopped;
        }
    }

    static platform::WebPageDelegate::Navigation kindOf(NavigationType type) {
        switch (type) {
        case NavigationTypeLinkClicked:
            return platform::WebPageDelegate::LinkActivated;
        case NavigationTypeFormSubmitted:
            return platform::WebPageDelegate::FormSubmitted;
        case NavigationTypeBackForward:
            return platform::WebPageDelegate::BackOrForward;
        case NavigationTypeReload:
            return platform::WebPageDelegate::Reload;
        default:
            return platform::WebPageDelegate::OtherNavigation;
        }
    }

    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override {
        if (isMainFrame && std::exchange(reloaded_, {}) == url)
            type = NavigationTypeReload;
        return delegate_.mayNavigate(url, kindOf(type), isMainFrame);
    }
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString& message, int line,
                                  const QString& source) override {
        delegate_.consoleMessage(message, line, source);
    }
    void javaScriptAlert(const QUrl&, const QString& message) override { delegate_.alertRequested(message); }
    QStringList chooseFiles(FileSelectionMode, const QStringList&, const QStringList&) override {
        return delegate_.chooseFiles();
    }

    platform::WebPageDelegate& delegate_;
    QUrl reloaded_; // by this page for one that has died
};

// Ctrl and the wheel would enlarge this page alone, and neither a key nor a reload makes it
// small again. The wheel is for the engine's widget in the view, and each process brings its own.
class View : public QWebEngineView {
public:
    using QWebEngineView::QWebEngineView;

protected:
    void childEvent(QChildEvent* event) override {
        if (event->added())
            event->child()->installEventFilter(this);
    }
    bool eventFilter(QObject*, QEvent* event) override {
        return event->type() == QEvent::Wheel &&
               static_cast<const QWheelEvent*>(event)->modifiers().testFlag(Qt::ControlModifier);
    }
};

} // namespace

bool QuietPage::javaScriptConfirm(const QUrl&, const QString& message) {
    // The engine asks this, too, whether a page that wants to keep the user may be left.
    return message == QCoreApplication::translate("QWebEnginePage",
                                                  "Are you sure you want to leave this page? "
                                                  "Changes that you made may not be saved.");
}

Page::Page(QWebEngineProfile& profile, platform::WebPageDelegate& delegate, QWidget* parent)
    : profile_(profile), delegate_(delegate), view_(new View(parent)) {
    makePage();
    view_->setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(view_, &QWidget::customContextMenuRequested, view_,
                     [this](const QPoint& place) { openEditMenu(place); });
}

// Only text fields have a menu.
void Page::openEditMenu(const QPoint& place) {
    const QWebEngineContextMenuRequest* const request = view_->lastContextMenuRequest();
    if (!request || !request->isContentEditable())
        return;
    const auto can = request->editFlags();
    const platform::WebTextField field{can.testFlag(QWebEngineContextMenuRequest::CanUndo),
                                       can.testFlag(QWebEngineContextMenuRequest::CanRedo),
                                       can.testFlag(QWebEngineContextMenuRequest::CanDelete),
                                       can.testFlag(QWebEngineContextMenuRequest::CanCopy),
                                       can.testFlag(QWebEngineContextMenuRequest::CanSelectAll)};
    QTimer::singleShot(0, view_, [this, field, place = view_->mapToGlobal(place)] {
        delegate_.editMenuRequested(field, place);
    });
}

void Page::makePage() {
    const auto old = std::exchange(page_, std::make_unique<AskingPage>(profile_, delegate_));
    view_->setPage(page_.get());
    showBackground();
    QObject::connect(page_.get(), &QWebEnginePage::visibleChanged, view_, [this](bool isVisible) {
        if (isVisible)
            showBackground();
        else
            QTimer::singleShot(lastFrames, view_, [this] { comeToRest(); });
    });
    QObject::connect(page_.get(), &QWebEnginePage::renderProcessTerminated, view_, [this](auto status, int) {
        if (status != QWebEnginePage::NormalTerminationStatus)
            QTimer::singleShot(0, view_, [this] { replaceDeadPage(); });
    });
}

// A process that took the place of a dead one wouldn't get the profile's scripts. With
// the last page of the dead one goes what would start it again.
void Page::replaceDeadPage() {
    if (!page_->url().isEmpty())
        lost_ = page_->url();
    makePage();
    delegate_.loadChanged(platform::WebPageDelegate::Died);
}

void Page::reload() {
    if (page_->url().isEmpty() && !lost_.isEmpty())
        static_cast<AskingPage&>(*page_).loadAgain(lost_);
    else
        page_->triggerAction(QWebEnginePage::Reload);
}

void Page::setBackgroundColor(const QColor& color) {
    background_ = color;
    showBackground();
}

// With two frames that nobody fetches the engine wakes up 60 times a second, for good. So a page
// out of sight keeps its colour, unless it was never seen and would begin with a white flash ...
void Page::showBackground() {
    if (page_->isVisible() || page_->url().isEmpty())
        page_->setBackgroundColor(background_);
}

// ... and one that was left while it was being drawn is drawn once more, into nothing.
void Page::comeToRest() {
    if (!page_->isVisible())
        if (auto* const drawn = qobject_cast<QQuickWidget*>(view_->focusProxy()))
            drawn->grabFramebuffer(); // which, unlike grab(), draws anew
}

Page::~Page() {
    delete view_; // before its page
}

void Page::run(const QString& script, const std::function<void(const QVariant&)>& completion) {
    if (completion)
        page_->runJavaScript(script, completion);
    else
        page_->runJavaScript(script);
}
