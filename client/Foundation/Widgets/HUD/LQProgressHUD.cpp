#include "LQProgressHUD.h"

#include "LQSpinner.h"
#include "Widgets/Base/LQBlurView.h"
#include "Widgets/Base/LQSight.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/MainThread.h"
#include "platform/SerialQueue.h"
#include "platform/WindowEffects.h"

#include <QApplication>
#include <QBasicTimer>
#include <QPainter>
#include <QSvgRenderer>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Moves only while it can be seen.
class AnimatedPicture : public QWidget {
public:
    explicit AnimatedPicture(const QString& name) {
        picture_.setFramesPerSecond(0); // it would never rest
        picture_.load(u":/icons/%1.svg"_s.arg(name));
        connect(new LQSight(this), &LQSight::changed, this, [this](bool isSeen) {
            if (isSeen)
                frames_.start(33, this);
            else
                frames_.stop();
        });
    }
    QSize sizeHint() const override { return picture_.defaultSize() / 4; }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        picture_.render(&painter, rect());
    }
    void timerEvent(QTimerEvent*) override { update(); }

private:
    QSvgRenderer picture_;
    QBasicTimer frames_;
};

class HUDView : public LQBlurView {
public:
    HUDView(const QString& image, const QString& text) : label_(text, this) {
        setDark(true);
        setBlursBehindWindow(true);
        setBorder(1, QColor(77, 77, 77));
        indicator_ = image.isEmpty() ? static_cast<QWidget*>(new LQSpinner) : new AnimatedPicture(image);
        indicator_->setParent(this);
        label_.setFont(LQStyle::currentStyle()->F14);
        label_.setTextColor(Qt::white);
        label_.setAlignment(Qt::AlignCenter);
        setAccessibleName(text);
        resize(label_.sizeHint().width() + 60,
               label_.sizeHint().height() + indicator_->sizeHint().height() + 80);
    }

protected:
    void resizeEvent(QResizeEvent* event) override {
        LQBlurView::resizeEvent(event);
        const QSize size = indicator_->sizeHint();
        indicator_->setGeometry((width() - size.width()) / 2, 30, size.width(), size.height());
        const int textHeight = label_.sizeHint().height();
        label_.setGeometry(0, height() - 30 - textHeight, width(), textHeight);
    }

private:
    LQLabel label_;
    QWidget* indicator_;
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
    window_.setShowsBlurBackground(false);
    window_.setMovableByBackground(false);
    window_.setContentView(new HUDView(image, text));
}

void LQProgressHUD::appear(bool animated) {
    appearance_ = animated ? 0.25 : 0;
    shown_.start();
    window_.centerOn(mainWindow());
}

int LQProgressHUD::untilMinimum() const {
    return std::max(0, int((appearance_ + minimumShowingDuration_) * 1000) - int(shown_.elapsed()));
}

void LQProgressHUD::showAnimated(bool animated) {
    // The keyboard stays where it is, and the message that follows appears there.
    window_.setAttribute(Qt::WA_ShowWithoutActivating);
    window_.setWindowFlags(platform::passiveWindow());
    appear(animated);
    static_cast<QWidget&>(window_).show();
}

void LQProgressHUD::dismissAnimated(bool, std::function<void()> completion) {
    if (completion && minimumShowingDuration_ > 0 && untilMinimum() > 0)
        QTimer::singleShot(untilMinimum(), this, [this, completion] { remove(completion); });
    else
        remove(completion);
}

void LQProgressHUD::remove(const std::function<void()>& completion) {
    window_.hide();
    deleteLater();
    if (completion)
        completion();
}

void LQProgressHUD::beginModalWithHandler(std::function<void()> handler, std::function<void()> end) {
    window_.setWindowModality(Qt::ApplicationModal);
    // Without the panel the application would be blocked for no reason in sight.
    window_.setWindowShouldClose([] { return false; });
    appear(true);
    window_.show();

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
