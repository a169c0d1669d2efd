/*
 * Shows a key combination and records a new one. During a recording an event filter on the
 * application catches the keyboard's events before their receivers and hands them to takeKey(),
 * which gathers them in held_ until a combination is accepted; that one is stored, the recording
 * ends and hotKeyRecorded goes out. beginRecording() and endRecording() change recording_ and the
 * filter together and do nothing when called twice. Loss of focus, of the active window or of
 * visibility ends a recording too, as does a change of the enabled state.
 */
#include "LQHotKeyTextField.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Style/LQStyle.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr Qt::KeyboardModifiers modifiersOfKeys =
    Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;

bool isModifier(int key) {
    // The ranges follow Qt's numbering of keys: the first also holds the lock keys, the second the
    // Menu key, so these don't complete a combination either.
    return (key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock) ||
           (key >= Qt::Key_Super_L && key <= Qt::Key_Hyper_R) || key == Qt::Key_AltGr;
}

// The key by its character, else by its place on the keyboard: with Shift, or in
// a Cyrillic layout, it has another character.
Qt::Key keyOf(const QKeyEvent& event) {
    const auto key = Qt::Key(event.key());
    // The keypad's digits have the same key codes as the upper row; only this modifier tells them
    // apart.
    if (event.modifiers() & Qt::KeypadModifier)
        return Qt::Key_unknown;
    if (LQHotKey::fromKeys(key, {}).charCode != LQHotKey::None)
        return key;
    static const struct {
        quint32 first;
        QLatin1String characters;
    } rows[] = {
        {10, "1234567890-="_L1}, {24, "QWERTYUIOP[]"_L1}, {38, "ASDFGHJKL;'`"_L1}, {51, "\\ZXCVBNM,./"_L1}};
    const quint32 code = event.nativeScanCode(); // 0 where events aren't a keyboard's
    // Code 38 gives A, the first of its row, and 52 gives Z, the second in the row from 51. A code
    // of 0 lies below all rows, so the key stays as it came.
    for (const auto& [first, characters] : rows)
        if (code >= first && code < first + quint32(characters.size()))
            return Qt::Key(characters.at(qsizetype(code - first)).unicode());
    return key;
}

// Tab, Escape, Delete and their like, and keys without any character, end no recording.
bool isAcceptable(const QKeyEvent& event, Qt::Key key) {
    // Arrows and function keys are let through by name, as they type no text. F5 thus ends a
    // recording, and refusing it is left to the receiver.
    if (key == Qt::Key_Return || (key >= Qt::Key_Left && key <= Qt::Key_Down) ||
        (key >= Qt::Key_F1 && key <= Qt::Key_F35))
        return true;
    return LQHotKey::fromKeys(key, {}).charCode > LQHotKey::Return ||
           (!event.text().isEmpty() && event.text()[0].isPrint());
}

bool beginsRecording(const QKeyEvent& event) {
    // The keypad modifier isn't among modifiersOfKeys, so the keypad's Enter counts as pressed
    // alone.
    return !(event.modifiers() & modifiersOfKeys) &&
           (event.key() == Qt::Key_Space || event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter);
}

} // namespace

LQHotKeyTextField::LQHotKeyTextField(QWidget* parent) : QWidget(parent) {
    setFocusPolicy(Qt::TabFocus); // not by a click, or Space, which pauses, would begin the next recording
    setCursor(Qt::PointingHandCursor);
}

void LQHotKeyTextField::setHotKey(const LQHotKey& key) {
    // No signal is emitted, so a receiver of hotKeyRecorded can put another key here without being
    // called again.
    hotKey_ = key;
    setToolTip(key.nativeText()); // many modifiers are wider than the field
    update();
}

void LQHotKeyTextField::beginRecording() {
    // A click on the field during a recording gets here again and must not clear what is held.
    if (std::exchange(recording_, true))
        return;
    held_ = {};
    hasSeenKeyDown_ = false;
    qApp->installEventFilter(this);
    update();
    emit recordingChanged(true);
}

void LQHotKeyTextField::endRecording() {
    // One recording can meet several ends, such as a window that is deactivated and then hidden;
    // the first one does the work.
    if (!std::exchange(recording_, false))
        return;
    qApp->removeEventFilter(this);
    update();
    emit recordingChanged(false);
}

bool LQHotKeyTextField::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::ShortcutOverride: // else the menu's and the toolkit's shortcuts go first
        event->accept();
        return true;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        takeKey(static_cast<const QKeyEvent&>(*event));
        return true;
    case QEvent::MouseButtonPress:
        // The filter sees presses on other widgets too, so the global position decides. The press
        // isn't swallowed and still does its work where it landed.
        if (!rect().contains(mapFromGlobal(static_cast<QMouseEvent*>(event)->globalPosition().toPoint())))
            endRecording();
        return false;
    default:
        return false;
    }
}

void LQHotKeyTextField::takeKey(const QKeyEvent& event) {
    const Qt::KeyboardModifiers modifiers = event.modifiers() & modifiersOfKeys;
    // Until the first other key, held_ follows the modifiers as they go down and up; after that,
    // letting them go doesn't wipe the combination on display.
    if (isModifier(event.key())) {
        if (!hasSeenKeyDown_)
            held_ = LQHotKey::fromKeys(Qt::Key_unknown, modifiers);
        return update();
    }
    // This also drops the repeats and the release of the Space or Return that began the recording.
    if (event.type() == QEvent::KeyRelease || event.isAutoRepeat())
        return;
    const Qt::Key key = keyOf(event);
    // With a modifier these keys go on to the tests below like others.
    if (!modifiers && (key == Qt::Key_Escape || key == Qt::Key_Backspace || key == Qt::Key_Delete))
        return endRecording();
    hasSeenKeyDown_ = true;
    held_ = LQHotKey::fromKeys(key, modifiers);
    update();
    // A refused key stays in held_, and the recording waits for the next one.
    if (!isAcceptable(event, key))
        return;
    // Stored before the signals go out, since receivers read the key back with hotKey().
    setHotKey(held_);
    endRecording();
    emit hotKeyRecorded(held_); // not the one that a receiver may replace
}

void LQHotKeyTextField::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        beginRecording();
}

bool LQHotKeyTextField::event(QEvent* event) {
    if (event->type() == QEvent::WindowDeactivate) // also when a click began it
        endRecording();
    // Space may be a menu item's key, too.
    if (event->type() == QEvent::ShortcutOverride && beginsRecording(static_cast<QKeyEvent&>(*event))) {
        event->accept();
        return true;
    }
    return QWidget::event(event);
}

void LQHotKeyTextField::keyPressEvent(QKeyEvent* event) {
    if (beginsRecording(*event))
        beginRecording();
    else
        QWidget::keyPressEvent(event);
}

void LQHotKeyTextField::focusOutEvent(QFocusEvent* event) {
    endRecording();
    QWidget::focusOutEvent(event);
    update();
}

void LQHotKeyTextField::hideEvent(QHideEvent*) {
    endRecording();
}

void LQHotKeyTextField::changeEvent(QEvent* event) {
    if (event->type() == QEvent::EnabledChange) {
        endRecording();
        update();
    }
}

void LQHotKeyTextField::paintEvent(QPaintEvent*) {
    const auto style = LQStyle::currentStyle();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(recording_ ? style->CA0 : style->isNight ? style->CL2 : style->CB2);
    painter.setBrush(style->isNight ? style->CB4 : style->CW0);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 2, 2);

    // The old key stays in hotKey_ during a recording, so it is back on display when the recording
    // is given up.
    QString text = (recording_ ? held_ : hotKey_).nativeText();
    if (recording_ && text.isEmpty())
        text = u"按键盘输入快捷键"_s;
    painter.setFont(style->F14);
    painter.setPen(recording_ || !isEnabled() ? style->CB1 : style->CB0);
    painter.drawText(rect().adjusted(8, 0, -8, 0), Qt::AlignLeft | Qt::AlignVCenter, text);
    LQDrawFocusRing(painter, this, rect(), 2);
}
