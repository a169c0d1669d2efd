#include "PartFile.h"

#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

QString originPath(const QString& path) {
    return path + u".origin"_s;
}

} // namespace

PartFile::PartFile(const QString& path) : file_(path) {
    QFile origin(originPath(path));
    if (!origin.open(QIODevice::ReadOnly))
        return;
    const QJsonObject known = QJsonDocument::fromJson(origin.readAll()).object();
    url_ = QUrl(known["url"_L1].toString());
    validator_ = known["validator"_L1].toString().toLatin1();
}

qint64 PartFile::resumableSize(const QUrl& url) const {
    return url == url_ && !validator_.isEmpty() ? file_.size() : 0;
}

bool PartFile::startAfresh(const QUrl& url, const QByteArray& validator) {
    file_.close();
    url_ = url;
    validator_ = validator;
    // In this order: a crash in between leaves an empty part, never a wrong origin.
    if (!file_.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered))
        return false;
    if (validator.isEmpty()) {
        QFile::remove(originPath(file_.fileName()));
        return true;
    }
    QFile origin(originPath(file_.fileName()));
    const QJsonObject known{{"url"_L1, url.toString(QUrl::FullyEncoded)},
                            {"validator"_L1, QString::fromLatin1(validator)}};
    const QByteArray text = QJsonDocument(known).toJson(QJsonDocument::Compact);
    return origin.open(QIODevice::WriteOnly) && origin.write(text) == text.size() && origin.flush();
}

bool PartFile::goOn() {
    return file_.isOpen() || file_.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered);
}

bool PartFile::write(const QByteArray& bytes) {
    return file_.write(bytes) == bytes.size();
}

void PartFile::forgetOrigin() {
    QFile::remove(originPath(file_.fileName()));
}

void PartFile::remove(const QString& path) {
    QFile::remove(path);
    QFile::remove(originPath(path));
}
