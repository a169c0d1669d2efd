#pragma once

#include <QString>

namespace LQLyricStringUtil {

// "&amp;", "&gt;", "&quot;", "&apos;", "&hellip;" and numbers ("&#65;", "&#x41;")
// as the characters that they stand for. Everything else stays, "&lt;" too.
QString unescapeHTMLOfContent(const QString& text);

// The whole number that a text begins with; 0 when there is none.
//
// Lengthy ones end at a million million, up to which hours can still be turned
// into milliseconds and two such times be subtracted.
qint64 leadingNumber(QStringView text);

} // namespace LQLyricStringUtil
