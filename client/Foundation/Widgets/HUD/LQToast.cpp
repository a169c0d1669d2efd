#include "LQToast.h"

#include "Widgets/Base/LQAnnouncement.h"
#include "Widgets/Base/LQBlurView.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"

#include <QApplication>
#include <QBitmap>
#include <QTimer>

namespace {

constexpr int toastHeight = 144;
constexpr int boxTop = 34; // the mascot looks over the edge from here
constexpr int side = 30;

class ToastView : public LQView {
public:
    ToastView()
        : box(this), head(LQImageUtils::imageNamed(QStringLiteral("common-mascot-head")), this), label(&box) {
        LQSetAccessibleRole(this, QAccessible::AlertMessage);
        box.setBlursBehindWindow(true);
        box.setDark(true);
        box.setDarkOverlayColor(QColor(0, 0, 0, 77));
        box.setCornerRadius(4);
        box.setBorder(1, QColor(77, 77, 77));
        head.setGeometry(20, 0, 46, 44);
        label.setFont(LQStyle::currentStyle()->F14);
        label.setTextColor(LQStyle::currentStyle()->CW0);
        label.setAlignment(Qt::AlignCenter);
    }

    void setMessage(const QString& message) {
        label.setText(message);
        setAccessibleName(message);
    }

    void fit(int widest) {
        resize(std::min(label.sizeHint().width() + 2 + 2 * side, widest), toastHeight);
        box.setGeometry(0, boxTop, width(), toastHeight - boxTop);
        label.setGeometry(side, 0, width() - 2 * side, box.height());
    }

    QRect boxRect() const { return box.geometry(); }
    QRegion mascotRegion() const {
        const QImage mascot =
            head.image().scaled(head.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        return QRegion(QBitmap::fromImage(mascot.createAlphaMask())).translated(head.pos());
    }

private:
    LQBlurView box;
    LQImageView head;
    LQLabel label;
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
        window.setAttribute(Qt::WA_ShowWithoutActivating);
        window.setWindowFlag(Qt::WindowDoesNotAcceptFocus);
        window.setShowsBlurBackground(false);
        if (!window.testAttribute(Qt::WA_TranslucentBackground))
            view->setBackgroundColor(QColor(26, 26, 26)); // seen only along the outline
        window.setContentView(view);
        closing.setSingleShot(true);
        closing.setTimerType(Qt::PreciseTimer);
        connect(&closing, &QTimer::timeout, this, &Toast::detach);
    }

    void show(const QString& message, double seconds) {
        view->setMessage(message);
        if (!appear())
            return;
        LQAnnounce(view);
        closing.start(int(seconds * 1000));
    }

protected:
    // A dialog says how it ended and closes: the message stays for whoever is next.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::Hide && !event->spontaneous() && watched == window.parentWindow())
            QTimer::singleShot(0, this, [this] {
                if (!closing.isActive())
                    return;
                detach();
                appear();
            });
        return false;
    }

private:
    bool appear() {
        // Over a dialog that has opened since the last message, not below it.
        if (QWidget* const key = LQWindow::keyWindow(); key && key != window.parentWindow())
            attachTo(key);
        if (!window.parentWindow())
            return false;
        QWidget* reference = window.parentWindow();
        while (const auto* child = qobject_cast<LQWindow*>(reference)) {
            if (!child->parentWindow())
                break;
            reference = child->parentWindow();
        }
        view->fit(reference->screen()->availableGeometry().width());
        window.resize(view->size());
        window.centerOn(reference);
        static_cast<QWidget&>(window).show();
        return true;
    }

    void attachTo(QWidget* parent) {
        if (QWidget* const before = window.parentWindow())
            before->removeEventFilter(this);
        window.setParentWindow(parent);
        if (parent)
            parent->installEventFilter(this);
    }

    void detach() {
        window.hide();
        attachTo(nullptr);
    }

    ToastView* view = new ToastView;
    ToastWindow window;
    QTimer closing;
};

} // namespace

void LQToast::show(const QString& message, double seconds) {
    static auto* const toast = new Toast;
    toast->show(message, seconds);
}
