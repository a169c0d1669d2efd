/*
 * Appends usage events to a file from a serial queue, so that the size check, the renaming and the
 * write of one event are finished before the next begins.
 */
#include "EventFile.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

EventFile::EventFile(const QString& path, qint64 limit) : path_(path), limit_(limit) {}

void EventFile::take(const QVariantMap& event) {
    queue_.async([this, event] { write(event); });
}

void EventFile::write(const QVariantMap& event) const {
    if (QFileInfo(path_).size() >= limit_) {
        const QString older = path_ + u".1"_s;
        // QFile::rename() doesn't overwrite, so the older file has to go first.
        QFile::remove(older);
        QFile::rename(path_, older);
    }
    QDir().mkpath(QFileInfo(path_).path());
    QFile file(path_);
    if (!file.open(QIODevice::Append, QFile::ReadOwner | QFile::WriteOwner))
        return;
    file.write(QJsonDocument(QJsonObject::fromVariantMap(event)).toJson(QJsonDocument::Compact) + '\n');
}
