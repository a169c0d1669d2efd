#include "LQProgressHUD.h"

#include "LQSpinner.h"
#include "Widgets/Base/LQBlurView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/MainThread.h"
#include "platform/SerialQueue.h"

#include <QApplication>
#include <QPainter>
#include <QSvgRenderer>
#include <QTimer>

namespace {

class AnimatedPicture : public QWidget {
public:
    explicit AnimatedPicture(const QString& name) : picture(QStringLiteral(":/icons/%1.svg").arg(name)) {
        connect(&picture, &QSvgRenderer::repaintNeeded, this, qOverload<>(&QWidget::update));
    }
    QSize sizeHint() const override { return picture.defaultSize() / 4; }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        picture.render(&painter, rect());
    }

private:
    QSvgRenderer picture;
};

class HUDView : public LQBlurView {
public:
    HUDView(const QString& image, const QString& text) : label(text, this) {
        setDark(true);
        setBlursBehindWindow(true);
        setBorder(1, QColor(77, 77, 77));
        indicator = image.isEmpty() ? static_cast<QWidget*>(new LQSpinner) : new AnimatedPicture(image);
        indicator->setParent(this);
        label.setFont(LQStyle::currentStyle()->F14);
        label.setTextColor(Qt::white);
        label.setAlignment(Qt::AlignCenter);
        setAccessibleName(text);
        resize(label.sizeHint().width() + 60,
               label.sizeHint().height() + indicator->sizeHint().height() + 80);
    }

protected:
    void resizeEvent(QResizeEvent* event) override {
        LQBlurView::resizeEvent(event);
        const QSize size = indicator->sizeHint();
        indicator->setGeometry((width() - size.width()) / 2, 30, size.width(), size.height());
        const int textHeight = label.sizeHint().height();
        label.setGeometry(0, height() - 30 - textHeight, width(), textHeight);
    }

private:
    LQLabel label;
    QWidget* indicator;
};

// The tallest of the application's windows, hidden or not.
QWidget* mainWindow() {
    QWidget* tallest = nullptr;
    for (QWidget* const widget : QApplication::topLevelWidgets()) {
        const auto type = widget->windowType();
        const bool isWindow = type == Qt::Window || type == Qt::Dialog || type == Qt::Tool;
        if (isWindow && widget->testAttribute(Qt::WA_WState_Created) &&
            (!tallest || widget->height() > tallest->height()))
            tallest = widget;
    }
    return tallest;
}

} // namespace

QPointer<LQProgressHUD> LQProgressHUD::hudWithImage(const QString& image, const QString& text) {
    return new LQProgressHUD(image, text); // ends in remove(), at the latest with the application
}

LQProgressHUD::LQProgressHUD(const QString& image, const QString& text)
    : QObject(LQWindow::ownerUntilTheEnd()) {
    window.setShowsBlurBackground(false);
    window.setMovableByBackground(false);
    window.setContentView(new HUDView(image, text));
}

void LQProgressHUD::appear(bool animated) {
    appearance = animated ? 0.25 : 0;
    shown.start();
    window.centerOn(mainWindow());
}

int LQProgressHUD::untilMinimum() const {
    return std::max(0, int((appearance + minimumShowingDuration) * 1000) - int(shown.elapsed()));
}

void LQProgressHUD::showAnimated(bool animated) {
    // The keyboard stays where it is, and the message that follows appears there.
    window.setAttribute(Qt::WA_ShowWithoutActivating);
    window.setWindowFlag(Qt::WindowDoesNotAcceptFocus);
    appear(animated);
    static_cast<QWidget&>(window).show();
}

void LQProgressHUD::dismissAnimated(bool, std::function<void()> completion) {
    if (completion && minimumShowingDuration > 0 && untilMinimum() > 0)
        QTimer::singleShot(untilMinimum(), this, [this, completion] { remove(completion); });
    else
        remove(completion);
}

void LQProgressHUD::remove(const std::function<void()>& completion) {
    window.hide();
    deleteLater();
    if (completion)
        completion();
}

void LQProgressHUD::beginModalWithHandler(std::function<void()> handler, std::function<void()> end) {
    window.setWindowModality(Qt::ApplicationModal);
    // Without the panel the application would be blocked for no reason in sight.
    window.setWindowShouldClose([] { return false; });
    appear(true);
    window.show();

    QEventLoop loop;
    bool minimumPassed = false, returned = false;
    const auto leaveWhenDone = [&] {
        if (minimumPassed && returned)
            loop.quit();
    };
    QTimer::singleShot(untilMinimum(), &loop, [&] {
        minimumPassed = true;
        leaveWhenDone();
    });
    platform::runInBackground([&] {
        try {
            if (handler)
                handler();
        } catch (...) { // work that fails has ended too, and its owner says how in `end`
        }
        platform::runOnMainThread([&] {
            returned = true;
            leaveWhenDone();
        });
    });
    loop.exec(QEventLoop::DialogExec);
    // An application that quits ends the loop early, but not the work, which may
    // stand on the caller's variables.
    while (!returned)
        loop.processEvents(QEventLoop::WaitForMoreEvents);
    remove(end);
}
