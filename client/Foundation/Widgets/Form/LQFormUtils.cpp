/*
 * Tests whole texts for the form of a mail address or of a number.
 */
#include "LQFormUtils.h"

#include <QRegularExpression>
#include <algorithm>

bool LQFormUtils::isEmail(const QString& text) {
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern("[A-Z0-9a-z._%+-]+@[A-Za-z0-9.-]+\\.[A-Za-z]{2,}"));
    return pattern.match(text).hasMatch();
}

bool LQFormUtils::isMobileNumber(const QString& text) {
    return text.size() == 11 && isNumber(text);
}

bool LQFormUtils::isNumber(const QString& text) {
    // all_of() is true for an empty text, hence the first test.
    return !text.isEmpty() &&
           std::all_of(text.begin(), text.end(), [](QChar digit) { return digit >= u'0' && digit <= u'9'; });
}
