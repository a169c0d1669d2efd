#include "platform/TextSize.h"

#include <QApplication>
#include <QBackingStore>
#include <QMoveEvent>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>

namespace {

bool isSizedByDesktop(const QWidget& window) {
    return (window.isVisible() && (window.isMaximized() || window.isFullScreen())) ||
           window.windowFlags() & Qt::X11BypassWindowManagerHint; // the icon that a tray holds
}

// Qt draws in a new density at once, but on X11 it leaves every window the pixels that it had.
void scaleWindows() {
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        QWindow* const shown = window->windowHandle();
        if (!shown || shown->geometry() == window->geometry())
            continue;
        // It stays where it is, and moves those that hang off it. A hidden one goes where it was sent.
        if (window->isVisible() && !shown->transientParent()) {
            QMoveEvent inNewMeasure(shown->position(), window->pos());
            QCoreApplication::sendEvent(shown, &inNewMeasure);
        }
        if (isSizedByDesktop(*window)) {
            QResizeEvent inNewMeasure(shown->size(), window->size());
            QCoreApplication::sendEvent(shown, &inNewMeasure);
        } else {
            shown->setGeometry(window->geometry());
        }
        shown->setMask(window->mask());
        if (QBackingStore* const store = window->backingStore())
            store->resize(window->size());
    }
    // What draws by itself looks at the density when its window has come to another
    // screen, and hosted pages when it has moved.
    for (QWindow* const window : QGuiApplication::allWindows()) {
        emit window->screenChanged(window->screen());
        emit window->xChanged(window->x());
    }
}

} // namespace

void platform::followTextSize() {
    const auto follow = [](const QScreen* screen) {
        // Its size in points changes along, of which all versions of Qt tell; not of its density.
        // Queued: once every window has heard of it.
        QObject::connect(screen, &QScreen::geometryChanged, qApp, scaleWindows, Qt::QueuedConnection);
    };
    std::ranges::for_each(QGuiApplication::screens(), follow);
    QObject::connect(qApp, &QGuiApplication::screenAdded, qApp, follow);
}
