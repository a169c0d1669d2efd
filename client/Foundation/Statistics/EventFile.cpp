#include "EventFile.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

EventFile::EventFile(const QString& path, qint64 limit) : m_path(path), m_limit(limit) {}

void EventFile::take(const QVariantMap& event) {
    m_queue.async([this, event] { write(event); });
}

void EventFile::write(const QVariantMap& event) const {
    if (QFileInfo(m_path).size() >= m_limit) {
        const QString older = m_path + QStringLiteral(".1");
        QFile::remove(older);
        QFile::rename(m_path, older);
    }
    QDir().mkpath(QFileInfo(m_path).path());
    QFile file(m_path);
    if (!file.open(QIODevice::Append, QFile::ReadOwner | QFile::WriteOwner))
        return;
    file.write(QJsonDocument(QJsonObject::fromVariantMap(event)).toJson(QJsonDocument::Compact) + '\n');
}
