#pragma once

#include <QKeySequence>
#include <QString>

// A key with its modifiers, in the form that is stored: one character below the
// flags. The names are the Mac's: Command is this desktop's Ctrl, Control its
// Super key, Option its Alt.
struct LQHotKey {
    enum Modifier : quint64 { Shift = 0x20000, Control = 0x40000, Option = 0x80000, Command = 0x100000 };
    enum Character : char16_t { None = 0, Backspace = 8, Return = 13, Up = 0xF700, Down, Left, Right };

    char16_t charCode = None; // a lower-case letter, a digit, a sign, or one of the above
    quint64 modifiers = 0;    // never in the lower 16 bits

    friend bool operator==(const LQHotKey&, const LQHotKey&) = default;

    quint64 unsignedIntegerValue() const { return charCode | modifiers; }
    static LQHotKey fromUnsignedInteger(quint64 value) {
        return {char16_t(value & 0xFFFF), value & ~quint64(0xFFFF)};
    }

    // As the toolkit and the desktop know it; empty without a character.
    QKeySequence keySequence() const;
    // Without a character when the key has none, such as F5.
    static LQHotKey fromKeys(Qt::Key key, Qt::KeyboardModifiers modifiers);

    // For the listener, as the keyboard names them: "Ctrl+Left". Without a character "Ctrl+".
    QString nativeText() const;
    // In the Mac's signs: "⌃⌘←".
    QString displayText(const QString& separator = {}) const;
};
