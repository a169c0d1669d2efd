/*
 * Builds each alert from two parts, the content (title, picture, buttons, actions) and a body
 * widget, and hands both to show(). There an LQAlertView goes into a modal window that lives on
 * the stack while the alert is open. The showTips() forms end in the longest one; news and text
 * input start from tips() and change what differs, while the web page has content of its own.
 */
#include "LQAlert.h"

#include "LQAlertView.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Href/LQCommon.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Scroll/LQScroller.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"

#include <QGridLayout>
#include <QScrollArea>

using namespace Qt::StringLiterals;

namespace {

const QString tipsTitle = u"温馨提示"_s;
const QString understood = u"我知道了"_s;

// A static inside the function exists from the first call on, so a module can register its factory
// however early it is loaded.
std::function<QWidget*(const QUrl&)>& webViewFactory() {
    static std::function<QWidget*(const QUrl&)> factory;
    return factory;
}

// As high as its text wants to be; where there's less room, it scrolls.
class MessageView : public QScrollArea {
public:
    explicit MessageView(QWidget* label) {
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setWidgetResizable(true);
        setWidget(label);
        // Has to follow setWidget(), which turns the filling on; the alert's own background is
        // meant to show through.
        label->setAutoFillBackground(false);
        viewport()->setAutoFillBackground(false);
        setFocusPolicy(Qt::NoFocus);
        new LQScroller(this);
    }
    bool hasHeightForWidth() const override { return true; }
    // LQAlertView asks for this height to decide how far the alert grows.
    int heightForWidth(int width) const override { return widget()->heightForWidth(width); }

protected:
    void resizeEvent(QResizeEvent* event) override {
        QScrollArea::resizeEvent(event);
        // The arrow keys only have work where something is out of sight.
        const bool scrolls = widget()->heightForWidth(viewport()->width()) > viewport()->height();
        setFocusPolicy(scrolls ? Qt::StrongFocus : Qt::NoFocus);
    }
};

QWidget* messageView(const QString& message) {
    auto* const label = new LQSecondaryLabel(message);
    label->setFont(LQStyle::currentStyle()->F14);
    label->setAlignment(Qt::AlignCenter);
    label->setWordWrap(true);
    return new MessageView(label);
}

void show(const LQAlertView::Content& content, QWidget* body) {
    LQWindow window(LQWindow::Modal);
    window.setWindowTitle(content.title);
    window.setContentView(new LQAlertView(content, body));
    // Only a body that names a focus proxy, as the one of askText() does, gets the focus at the
    // start.
    if (QWidget* const first = body->focusProxy())
        first->setFocus();
    window.show();
}

LQAlertView::Content tips(const QString& title, const QString& confirmTitle, LQAlert::Action confirmAction) {
    LQAlertView::Content content;
    content.title = title;
    content.image = LQImageUtils::imageNamed(u"common-mascot-sad"_s);
    content.confirmTitle = confirmTitle;
    // Read before the move below, which leaves confirmAction in an unspecified state.
    content.showsCancelButton = bool(confirmAction);
    content.confirmAction = std::move(confirmAction);
    return content;
}

} // namespace

void LQAlert::showTips(const QString& message, const QString& title, const QString& confirmTitle,
                       const Action& confirmAction) {
    show(tips(title, confirmTitle, confirmAction), messageView(message));
}

void LQAlert::showTips(const QString& message, const QString& confirmTitle, const Action& confirmAction) {
    showTips(message, tipsTitle, confirmTitle, confirmAction);
}

void LQAlert::showTips(const QString& message) {
    showTipsWithHref(message, understood, {});
}

void LQAlert::showTipsWithHref(const QString& message, const QString& confirmTitle,
                               const QString& confirmHref) {
    showTips(message, confirmTitle, [confirmHref] {
        // Null means no href; an empty string that isn't null would still be posted.
        if (!confirmHref.isNull())
            LQCommon::postHrefDidClick(nullptr, confirmHref);
    });
}

void LQAlert::showNews(const QString& message, const QString& title, const QString& cancelTitle,
                       const QString& confirmTitle, const Action& confirmAction, const Action& closeAction) {
    // tips() shows the cancel button only if there is a confirmAction, so without one cancelTitle
    // has no effect.
    auto content = tips(title, confirmTitle, confirmAction);
    content.image = LQImageUtils::imageNamed(u"common-mascot-happy"_s);
    content.displaysImageAheadTitle = true;
    content.cancelTitle = cancelTitle;
    content.closeAction = closeAction;
    show(content, messageView(message));
}

void LQAlert::askText(const QString& title, const QString& text, const QString& confirmTitle,
                      const std::function<void(const QString& text)>& confirmAction) {
    auto* const body = new QWidget;
    auto* const input = new LQInput(body);
    input->setText(text);
    input->setFixedHeight(40);
    auto* const layout = new QGridLayout(body);
    layout->setContentsMargins({});
    layout->addWidget(input);
    // Runs after the window has closed but before show() returns, so the input still exists and
    // can be read. The closure holds its own copy of confirmAction.
    auto content = tips(title, confirmTitle, [=] { confirmAction(input->text()); });
    content.image = {};
    content.displaysImageAheadTitle = true;
    content.size.setHeight(260);
    body->setFocusProxy(input);
    show(content, body);
}

void LQAlert::registerWebViewFactory(std::function<QWidget*(const QUrl&)> factory) {
    webViewFactory() = std::move(factory);
}

void LQAlert::showWebContentWithURL(const QUrl& url) {
    LQAlertView::Content content;
    content.confirmTitle = understood;
    content.fillsContentView = true;
    content.size = {640, 640};
    auto* const body = new QWidget;
    auto* const layout = new QGridLayout(body);
    layout->setContentsMargins({});
    // Without a registered factory the body stays empty, but the alert can still be closed.
    if (webViewFactory())
        layout->addWidget(webViewFactory()(url), 0, 0);
    if (LQStyle::currentStyle()->isNight) {
        // Pages are mostly white: too bright for a dark room.
        auto* const dimming = new LQView;
        // Black at 77 of 255, about 30%. It shares the page's grid cell and so covers it exactly;
        // letting the mouse through keeps the page usable.
        dimming->setBackgroundColor(QColor(0, 0, 0, 77));
        dimming->setAttribute(Qt::WA_TransparentForMouseEvents);
        layout->addWidget(dimming, 0, 0);
        dimming->raise();
    }
    show(content, body);
}
