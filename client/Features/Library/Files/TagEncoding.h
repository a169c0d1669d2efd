#pragma once

#include <QByteArray>
#include <QString>

// Tags of old files don't say in which character set they are written.
namespace TagEncoding {

// The oldest tags keep only the first 30 bytes of a text, which may end within a letter.
QByteArray withoutCutLetter(const QByteArray& text);
// The set's upper-case name for all texts of a file, given one after the other.
QString detect(const QByteArray& texts);
// Null when the bytes aren't in that set, or nobody knows it.
QString decode(const QByteArray& text, const QString& encoding);

} // namespace TagEncoding
