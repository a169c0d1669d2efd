#include "LQToast.h"

#include "Widgets/Base/LQAnnouncement.h"
#include "Widgets/Base/LQBlurView.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/WindowEffects.h"

#include <QApplication>
#include <QBitmap>
#include <QDeadlineTimer>
#include <QTimer>
#include <QWindow>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int toastHeight = 144;
constexpr int boxTop = 34; // the mascot looks over the edge from here
constexpr int side = 30;

// For a window that was just brought to the front. The desktop may also refuse it.
QDeadlineTimer keyboardComes;

class ToastView : public LQView {
public:
    ToastView() : box_(this), head_(LQImageUtils::imageNamed(u"common-mascot-head"_s), this), label_(&box_) {
        LQSetAccessibleRole(this, QAccessible::AlertMessage);
        box_.setBlursBehindWindow(true);
        box_.setDark(true);
        box_.setDarkOverlayColor(QColor(0, 0, 0, 77));
        box_.setCornerRadius(4);
        box_.setBorder(1, QColor(77, 77, 77));
        head_.setGeometry(20, 0, 46, 44);
        label_.setFont(LQStyle::currentStyle()->F14);
        label_.setTextColor(LQStyle::currentStyle()->CW0);
        label_.setAlignment(Qt::AlignCenter);
    }

    void setMessage(const QString& message) {
        label_.setText(message);
        setAccessibleName(message);
    }

    void fit(int widest) {
        resize(std::min(label_.sizeHint().width() + 2 + 2 * side, widest), toastHeight);
        box_.setGeometry(0, boxTop, width(), toastHeight - boxTop);
        label_.setGeometry(side, 0, width() - 2 * side, box_.height());
    }

    QRect boxRect() const { return box_.geometry(); }
    QRegion mascotRegion() const {
        const QImage mascot =
            head_.image().scaled(head_.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        return QRegion(QBitmap::fromImage(mascot.createAlphaMask())).translated(head_.pos());
    }

private:
    LQBlurView box_;
    LQImageView head_;
    LQLabel label_;
};

class ToastWindow : public LQWindow {
protected:
    QRegion opaqueShape() const override {
        const auto* const view = static_cast<const ToastView*>(contentView());
        return view ? roundedRegion(view->boxRect(), 4) + view->mascotRegion() : QRegion();
    }
};

class Toast : public QObject {
public:
    Toast() : QObject(LQWindow::ownerUntilTheEnd()) {
        window_.setAttribute(Qt::WA_ShowWithoutActivating);
        window_.setWindowFlags(platform::passiveWindow());
        window_.setShowsBlurBackground(false);
        if (!window_.testAttribute(Qt::WA_TranslucentBackground))
            view_->setBackgroundColor(QColor(26, 26, 26)); // seen only along the outline
        window_.setContentView(view_);
        closing_.setSingleShot(true);
        closing_.setTimerType(Qt::PreciseTimer);
        connect(&closing_, &QTimer::timeout, this, &Toast::detach);
        view_->installEventFilter(this);
        connect(qApp, &QGuiApplication::focusWindowChanged, this, [this](const QWindow* now) {
            if (!now)
                return;
            keyboardComes = {};
            if (!std::exchange(waiting_, {}).hasExpired())
                QTimer::singleShot(0, this, &Toast::begin); // the window itself may be about to come up
        });
    }

    void show(const QString& message, double seconds) {
        view_->setMessage(message);
        closing_.setInterval(int(seconds * 1000));
        begin();
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        // Its time begins when it can be seen: at the start the first page is loaded in between.
        if (event->type() == QEvent::Paint && watched == view_ && !closing_.isActive())
            closing_.start();
        // A dialog says how it ended and closes: the message stays for whoever is next.
        if (event->type() == QEvent::Hide && !event->spontaneous() && watched == window_.parentWindow())
            QTimer::singleShot(0, this, [this] {
                if (!window_.isVisible())
                    return;
                detach();
                appear();
            });
        return false;
    }

private:
    void begin() {
        const bool isSeen = appear();
        waiting_ = isSeen ? QDeadlineTimer() : keyboardComes;
        if (!isSeen)
            return;
        LQAnnounce(view_);
        closing_.stop();
        view_->update();
    }

    bool appear() {
        // Left over from a window that is gone, it could be the key window, and become its own parent.
        if (!window_.parentWindow())
            window_.hide();
        // Over a dialog that has opened since the last message, not below it.
        if (QWidget* const key = LQWindow::keyWindow(); key && key != window_.parentWindow())
            attachTo(key);
        if (!window_.parentWindow())
            return false;
        QWidget* reference = window_.parentWindow();
        // Where tool windows stand anywhere, it can only be placed over the one that it hangs off.
        while (const auto* child = qobject_cast<LQWindow*>(reference)) {
            if (!child->parentWindow() || !platform::honorsToolWindows())
                break;
            reference = child->parentWindow();
        }
        view_->fit(reference->screen()->availableGeometry().width());
        window_.resize(view_->size());
        window_.centerOn(reference);
        static_cast<QWidget&>(window_).show();
        return true;
    }

    void attachTo(QWidget* parent) {
        if (QWidget* const before = window_.parentWindow())
            before->removeEventFilter(this);
        window_.setParentWindow(parent);
        if (parent)
            parent->installEventFilter(this);
    }

    void detach() {
        window_.hide();
        attachTo(nullptr);
    }

    ToastView* view_ = new ToastView;
    ToastWindow window_;
    QTimer closing_;
    QDeadlineTimer waiting_; // the last message, for the keyboard
};

} // namespace

void LQToast::show(const QString& message, double seconds) {
    static auto* const toast = new Toast;
    toast->show(message, seconds);
}

void LQToast::expectKeyboard() {
    if (!QGuiApplication::focusWindow())
        keyboardComes.setRemainingTime(10s); // the first page may be loaded before
}
