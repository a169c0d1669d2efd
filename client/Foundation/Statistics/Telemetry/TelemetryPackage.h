#pragma once

#include <QString>
#include <QVariantMap>

#include <optional>

// The form in which events travel to the telemetry service.
namespace telemetry {

struct Event {
    QString page; // null: "ZK"
    qint32 id = 0;
    QString arg1 = {};
    QString arg2 = {};
    QString arg3 = {};
    QVariantMap properties = {};
};

// Eight fields joined by "||"; "-" stands for what is missing.
QString traceLine(const Event& event, qint64 millisecondsSince1970);

// Both texts, compressed against the dictionary and checksummed. Nothing when
// they don't fit: either text may have 32,765 bytes, the compressed body 30,720.
std::optional<QByteArray> package(const QString& sessionText, const QString& traceLine,
                                  const QByteArray& dictionary);

QByteArray gzip(const QByteArray& data);

} // namespace telemetry
