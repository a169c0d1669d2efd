/*
 * Turns bytes, texts and file contents into base64 or hexadecimal text.
 */
#include "UVFSEncoding.h"

#include <QFileInfo>
#include <QUrl>

using namespace Qt::StringLiterals;

QString UVFSEncoding::base64(const QByteArray& data, int lineLength) {
    QString text = QString::fromLatin1(data.toBase64());
    // Rounds down to a multiple of 4: 78 gives 76. Breaks go in from the end, which keeps the
    // earlier positions valid. The - 1 leaves out a break after a full last line: 8 characters in
    // lines of 4 get one, at 4.
    const int length = lineLength / 4 * 4;
    if (length > 0)
        for (qsizetype end = (text.size() - 1) / length * length; end > 0; end -= length)
            text.insert(end, u"\r\n"_s);
    return text;
}

QString UVFSEncoding::md5FileName(const QString& text) {
    const QString digest =
        QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex());
    // Only the path counts, so a query after "a.png" doesn't get into the extension.
    const QString extension = QFileInfo(QUrl(text).path()).suffix();
    return extension.isEmpty() ? digest : digest + u'.' + extension;
}

QString UVFSEncoding::fileHash(const QString& path, QCryptographicHash::Algorithm algorithm) {
    QFile file(path);
    QCryptographicHash hash(algorithm);
    return file.open(QIODevice::ReadOnly) && hash.addData(&file) ? QString::fromLatin1(hash.result().toHex())
                                                                 : QString();
}
