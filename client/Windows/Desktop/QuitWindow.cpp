#include "QuitWindow.h"

#include "platform/WindowEffects.h"

#include <QCloseEvent>
#include <QCoreApplication>
#include <QRegion>

QuitWindow::QuitWindow() {
    setFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus);
    setGeometry(0, 0, 1, 1);
    setMask(QRect(-9, -9, 1, 1)); // well outside: nothing is left to see or to click on
}

void QuitWindow::appear() {
    // Tiling window managers would give it the keyboard and half of the screen.
    if (!platform::quitsByClosingWindows())
        return;
    show();
    platform::detachFromApplication(this);
}

void QuitWindow::closeEvent(QCloseEvent* event) {
    // When the application ends in any other way, the event isn't spontaneous.
    if (!event->spontaneous())
        return;
    event->ignore();
    QMetaObject::invokeMethod(this, &QCoreApplication::quit, Qt::QueuedConnection);
}
