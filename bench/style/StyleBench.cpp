// How long a switch between light and dark holds a full window up, how long
// messages stay, and what waiting costs the processor.
#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/HUD/LQProgressHUD.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/SystemAppearance.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QGridLayout>
#include <QThread>
#include <QTimer>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

namespace {

// Times three things in one visible window: repainting 500 widgets after a switch of appearance, a
// progress panel around work that merely sleeps, and two toasts in succession. This wait runs an
// event loop, so painting and timers go on; the toast part depends on it, as its second message
// comes from a timer.
void wait(int milliseconds) {
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

// Made without a parent; the layout hands it to the window. With 20 columns a column holds one
// kind: widget 47 is in row 2, column 7, a toolbar button.
QWidget* widget(int i) {
    switch (i % 4) {
    case 0:
        return new LQPrimaryLabel(QStringLiteral("窗外第九盏灯"));
    case 1:
        return new LQSecondaryLinkLabel(QStringLiteral("Artist"));
    case 2:
        return new LQSecondaryButton(QStringLiteral("播放"));
    default:
        return new LQToolbarButton(QStringLiteral("ic-trash"));
    }
}

} // namespace

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    LQStyle::currentStyle();
    LQPrimaryBackgroundView window;
    auto* const grid = new QGridLayout(&window);
    for (int i = 0; i < 500; ++i)
        grid->addWidget(widget(i), i / 20, i % 20);
    window.show();
    window.activateWindow();
    // Gets the first showing and painting done before anything is timed.
    wait(500);

    std::vector<double> times;
    for (int i = 0; i < 21; ++i) {
        QElapsedTimer time;
        time.start();
        platform::SystemAppearance::instance().setOverride(i % 2 == 0);
        // Delivers what the switch has posted; repaint() then paints at once, so both fall within
        // the measured time.
        QApplication::sendPostedEvents();
        window.repaint();
        times.push_back(double(time.nsecsElapsed()) / 1e6);
    }
    std::ranges::sort(times);
    std::printf("style switch, 500 widgets, painted: median %.1f ms, worst %.1f ms\n", times[10],
                times.back());

    for (const int work : {200, 3000}) {
        const auto hud = LQProgressHUD::hudWithImage({}, QStringLiteral("Working"));
        QElapsedTimer time;
        time.start();
        const std::clock_t processor = std::clock();
        // Sleeping takes no processor time, so what std::clock() counts is the cost of the panel.
        hud->beginModalWithHandler([work] { QThread::msleep(ulong(work)); }, {});
        std::printf("progress panel, %d ms of work: %lld ms, %.0f ms of processor\n", work, time.elapsed(),
                    double(std::clock() - processor) * 1000 / CLOCKS_PER_SEC);
    }

    window.activateWindow();
    wait(200);
    QElapsedTimer time;
    time.start();
    LQToast::show(QStringLiteral("first"));
    QTimer::singleShot(1000, [] { LQToast::show(QStringLiteral("second")); });
    // Looks for the class by name among the visible top-level widgets.
    const auto toastVisible = [] {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* w) {
            return w->isVisible() && w->inherits("LQWindow");
        });
    };
    // Looks about every 5 ms, which limits the precision. The first toast must still be there when
    // the second comes, or the loop ends early.
    while (toastVisible())
        wait(5);
    std::printf("toast, second message after 1 s: gone at %lld ms\n", time.elapsed());
}
