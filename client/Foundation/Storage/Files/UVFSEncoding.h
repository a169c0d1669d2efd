#pragma once

#include <QCryptographicHash>
#include <QString>

// Names, texts and digests in the forms that stored files use.
namespace UVFSEncoding {

// Lines of that many characters, a multiple of 4, with CR LF between them; 0: one line.
QString base64(const QByteArray& data, int lineLength = 0);
// The MD5 of the text, with the extension of the path when the text is a URL.
QString md5FileName(const QString& text);
// In lower-case hexadecimal; null for a file that can't be read.
QString fileHash(const QString& path, QCryptographicHash::Algorithm algorithm);

} // namespace UVFSEncoding
