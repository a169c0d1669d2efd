/*
 * Converts a stored hot key to the toolkit's form and back, and writes it as text. The two tables
 * serve both directions and the Mac's signs, so an entry added there is known to every conversion.
 * Letters, digits and signs need no entry, since their upper-case character is also the toolkit's
 * key code.
 */
#include "LQHotKey.h"

using namespace Qt::StringLiterals;

namespace {

// displayText() writes the signs in this order.
const struct {
    LQHotKey::Modifier flag;
    Qt::KeyboardModifier modifier;
    char16_t symbol;
} modifierTable[] = {
    {LQHotKey::Control, Qt::MetaModifier, u'⌃'},
    {LQHotKey::Option, Qt::AltModifier, u'⌥'},
    {LQHotKey::Shift, Qt::ShiftModifier, u'⇧'},
    {LQHotKey::Command, Qt::ControlModifier, u'⌘'},
};

// All others are their own character.
const struct {
    char16_t character;
    Qt::Key key;
    QString name;
} namedKeys[] = {
    {LQHotKey::Up, Qt::Key_Up, u"↑"_s},
    {LQHotKey::Down, Qt::Key_Down, u"↓"_s},
    {LQHotKey::Left, Qt::Key_Left, u"←"_s},
    {LQHotKey::Right, Qt::Key_Right, u"→"_s},
    {LQHotKey::Backspace, Qt::Key_Backspace, u"⌫"_s},
    {LQHotKey::Return, Qt::Key_Return, u"↩"_s},
    {u' ', Qt::Key_Space, u"空格键"_s},
};

// What a keyboard types without Shift.
bool isTyped(char16_t character) {
    return (character >= u'0' && character <= u'9') || (character >= u'a' && character <= u'z') ||
           QStringView(u"`-=[]\\;',./").contains(QChar(character));
}

// With key 0 when it has no character.
QKeyCombination combinationOf(const LQHotKey& hotKey) {
    // A stored 'l' becomes 'L', 0x4C, which is Qt::Key_L. Digits and signs have no upper case and
    // stay as they are.
    int key = isTyped(hotKey.charCode) ? QChar(hotKey.charCode).toUpper().unicode() : 0;
    for (const auto& named : namedKeys)
        if (named.character == hotKey.charCode)
            key = named.key;
    Qt::KeyboardModifiers held;
    for (const auto& [flag, modifier, symbol] : modifierTable)
        held.setFlag(modifier, hotKey.modifiers & flag);
    return QKeyCombination(held, Qt::Key(key));
}

} // namespace

QKeySequence LQHotKey::keySequence() const {
    const QKeyCombination keys = combinationOf(*this);
    // Modifiers alone would still make a sequence that isn't empty, so a missing key is tested for
    // here.
    return keys.key() == 0 ? QKeySequence() : keys;
}

QString LQHotKey::nativeText() const {
    return QKeySequence(combinationOf(*this)).toString(QKeySequence::NativeText);
}

LQHotKey LQHotKey::fromKeys(Qt::Key key, Qt::KeyboardModifiers held) {
    LQHotKey hotKey;
    for (const auto& [flag, modifier, symbol] : modifierTable)
        if (held & modifier)
            hotKey.modifiers |= flag;
    // The bound keeps out special keys, whose codes lie far above: F1 is 0x01000030, and cut to 16
    // bits it would pass for '0'. Those in the table are found below; others leave charCode at
    // None.
    if (const char16_t typed = QChar(char16_t(key)).toLower().unicode(); key < 0x80 && isTyped(typed))
        hotKey.charCode = typed;
    for (const auto& named : namedKeys)
        if (named.key == key)
            hotKey.charCode = named.character;
    return hotKey;
}

// The separator follows each modifier, not just those between two: with "+", Command and Left give
// "⌘+←", and Command alone gives "⌘+".
QString LQHotKey::displayText(const QString& separator) const {
    QString text;
    for (const auto& [flag, modifier, symbol] : modifierTable)
        if (modifiers & flag)
            text += QChar(symbol) + separator;
    for (const auto& named : namedKeys)
        if (named.character == charCode)
            return text + named.name;
    return charCode == None ? text : text + QChar(charCode).toUpper();
}
