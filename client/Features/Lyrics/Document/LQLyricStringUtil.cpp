/*
 * Two helpers for reading lyric text: one puts characters in place of HTML references, the other
 * reads a number at the start. Neither fails on bad input: an unknown reference stays as it is,
 * and a missing number is 0.
 */
#include "LQLyricStringUtil.h"

using namespace Qt::StringLiterals;

namespace {

// Null: not a reference.
QChar referenced(QStringView name) {
    if (name.startsWith(u'#')) {
        name = name.mid(1);
        const bool isHex = name.startsWith(u'x', Qt::CaseInsensitive);
        bool isNumber = false;
        const uint value = isHex ? name.mid(1).toUInt(&isNumber, 16) : name.toUInt(&isNumber);
        // Larger values don't fit into one QChar and stay as written. So does "&#0;", whose
        // character is itself null.
        return isNumber && value < 0xFFFF ? QChar(char16_t(value)) : QChar();
    }
    static constexpr std::pair<QLatin1StringView, char16_t> names[] = {
        {"gt"_L1, u'>'}, {"quot"_L1, u'"'}, {"apos"_L1, u'\''}, {"amp"_L1, u'&'}, {"hellip"_L1, u'…'}};
    for (const auto& [known, character] : names)
        if (name == known)
            return character;
    return {};
}

} // namespace

QString LQLyricStringUtil::unescapeHTMLOfContent(const QString& text) {
    qsizetype at = text.indexOf(u'&');
    if (at < 0)
        return text;
    QString result;
    qsizetype copied = 0;
    while (at >= 0) {
        const qsizetype next = text.indexOf(u'&', at + 1);
        // Between "&" and ";", which has to come before the next "&".
        const QStringView rest = QStringView(text).mid(at + 1, next < 0 ? -1 : next - at - 1);
        // The shortest known name has two characters, and the semicolon is looked for among nine,
        // so a lone "&" in the words costs little.
        const qsizetype length = rest.left(9).indexOf(u';');
        const QChar character = length >= 2 ? referenced(rest.left(length)) : QChar();
        if (!character.isNull()) {
            result += QStringView(text).mid(copied, at - copied);
            result += character;
            // Moves on only after a replacement; otherwise the "&" is copied later with the text
            // around it. In "R&amp;B" it becomes 1 + 1 + 3 + 1 = 6, where "B" stands. The result
            // isn't read again, so "&amp;gt;" ends as "&gt;".
            copied = at + 1 + length + 1;
        }
        at = next;
    }
    return result.append(QStringView(text).mid(copied));
}

qint64 LQLyricStringUtil::leadingNumber(QStringView text) {
    constexpr qint64 limit = 1'000'000'000'000;
    text = text.trimmed();
    const bool isNegative = text.startsWith(u'-');
    if (isNegative || text.startsWith(u'+'))
        text = text.mid(1);
    qint64 number = 0;
    for (const QChar digit : text) {
        if (digit < u'0' || digit > u'9')
            break;
        // Capped at each digit, so the next multiplication by ten can't overflow however long the
        // number is.
        number = std::min(number * 10 + (digit.unicode() - u'0'), limit);
    }
    return isNegative ? -number : number;
}
