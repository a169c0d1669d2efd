#pragma once

#include <QVariant>

// Checks for values that came from outside and may be missing or of any type.
// "Nil" is an invalid or null variant; a null QString is an empty string.
namespace LQStringUtils {

bool isNil(const QVariant& value);
// Nil or a string without characters; anything that is no string isn't empty.
bool isEmpty(const QVariant& value);
// Empty or a string of white space only.
bool isBlank(const QVariant& value);
// Null for anything that is no string.
QString trim(const QVariant& value);

// Lower-case hexadecimal digests of the text's first `text.size()` UTF-8
// bytes: all of it for ASCII, only a part for anything else. The service
// stores passwords in this form; take QCryptographicHash for everything new.
QString MD5Value(const QString& text);
QString SHA256Value(const QString& text);

// "12" of " 12 songs": what a text begins with, for toInt() and its kin. Null for no number.
QString leadingNumberText(const QString& text);

// The longest beginning that takes no more bytes in UTF-8 and ends with a whole character.
QString cutToBytes(const QString& text, int bytes);

} // namespace LQStringUtils
