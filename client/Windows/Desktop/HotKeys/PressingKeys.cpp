#include "PressingKeys.h"

#include "Widgets/Label/LQLinkLabel.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QInputMethod>
#include <QKeyEvent>

const PressingKeys& PressingKeys::instance() {
    static const auto* const keys = new PressingKeys;
    return *keys;
}

PressingKeys::PressingKeys() : QObject(qApp) {
    qApp->installEventFilter(this);
}

bool PressingKeys::eventFilter(QObject* watched, QEvent* event) {
    const QEvent::Type type = event->type();
    if (type != QEvent::KeyRelease && type != QEvent::ShortcutOverride && type != QEvent::KeyPress)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const std::pair moment(key.nativeScanCode(), key.timestamp());
    if (type == QEvent::KeyRelease) {
        released_ = moment;
        return false;
    }
    // X11 tells of a held key as let go and pressed at one moment, which Qt often overlooks.
    isHeld_ = key.isAutoRepeat() || (key.nativeScanCode() != 0 && moment == released_);
    const bool presses =
        key.key() == Qt::Key_Space || key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (!presses || (key.modifiers() & ~Qt::KeypadModifier))
        return false;
    if (type == QEvent::KeyPress)
        return isHeld_ && !QInputMethod::queryFocusObject(Qt::ImEnabled, {}).toBool(); // no text
    // Text fields speak up for themselves, buttons don't.
    if (!(qobject_cast<QAbstractButton*>(watched) || qobject_cast<LQLinkLabel*>(watched) ||
          qobject_cast<QComboBox*>(watched)))
        return false;
    event->accept();
    return true;
}
