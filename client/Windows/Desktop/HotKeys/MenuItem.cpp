#include "MenuItem.h"

#include "Base/Core/LQLogFactory.h"
#include "Widgets/Label/LQLinkLabel.h"
#include "platform/GlobalHotKeys.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QInputMethod>
#include <QKeyEvent>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

// Buttons are pressed with keys that may be a menu item's too. Text fields
// speak up for themselves, buttons don't. Held down, these keys press only once, also
// in pages and dialogs: they would confirm what they have just asked for.
class KeysOfButtons : public QObject {
public:
    using QObject::QObject;
    bool isHeld() const { return isHeld_; } // the key that was pressed last

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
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
        if (!(qobject_cast<QAbstractButton*>(watched) || qobject_cast<LQLinkLabel*>(watched) ||
              qobject_cast<QComboBox*>(watched)))
            return false;
        event->accept();
        return true;
    }

private:
    std::pair<quint32, quint64> released_; // scan code and time
    bool isHeld_ = false;
};

QPointer<KeysOfButtons> keysOfButtons;

QShortcut* makeShortcut(const MenuRow& row, QWidget* window) {
    if (!keysOfButtons) {
        keysOfButtons = new KeysOfButtons(qApp);
        qApp->installEventFilter(keysOfButtons);
    }
    auto* const shortcut = new QShortcut(row.keys, window);
    shortcut->setContext(Qt::ApplicationShortcut);
    shortcut->setAutoRepeat(row.repeats);
    return shortcut;
}

} // namespace

MenuItem::MenuItem(MenuRow row, QWidget* window, QObject* parent)
    : QObject(parent), row_(std::move(row)), shortcut_(makeShortcut(row_, window)) {
    connect(shortcut_, &QShortcut::activated, this, [this] {
        if (row_.repeats || !keysOfButtons->isHeld())
            row_.run(u"key"_s);
    });
}

MenuItem::~MenuItem() {
    delete shortcut_;
}

void MenuItem::setWindow(QWidget* window) {
    if (shortcut_)
        shortcut_->setParent(window);
}

QKeySequence MenuItem::keys() const {
    return shortcut_ ? shortcut_->key() : QKeySequence();
}

void MenuItem::setHotKey(const LQHotKey& key) {
    hotKey_ = key;
    if (shortcut_)
        shortcut_->setKey(key.keySequence());
}

void MenuItem::setGlobalHotKey(const LQHotKey& key) {
    grab_.reset();
    globalHotKey_ = key;
    if (globalEnabled_)
        grabGlobalKey();
}

void MenuItem::setGlobalEnabled(bool enabled) {
    globalEnabled_ = enabled;
    if (!enabled)
        grab_.reset();
    else if (!grab_)
        grabGlobalKey();
}

void MenuItem::grabGlobalKey() {
    const QKeySequence keys = globalHotKey_.keySequence();
    if (keys.isEmpty() || globalHotKey_.modifiers == 0)
        return;
    LQLog(u"Default"_s, "!!!! add global: "_L1 + globalHotKey_.displayText());
    grab_ = platform::grabGlobalHotKey(keys[0], titleForSettings(), [this] { row_.run(u"globalkey"_s); });
}
