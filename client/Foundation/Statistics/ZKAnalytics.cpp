#include "ZKAnalytics.h"

#include "Base/Core/LQLogFactory.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>

ZKAnalytics& ZKAnalytics::getInstance() {
    static ZKAnalytics analytics;
    return analytics;
}

void ZKAnalytics::setSink(std::shared_ptr<ZKAnalyticsSink> sink) {
    const std::lock_guard lock(m_mutex);
    m_sink = std::move(sink);
}

void ZKAnalytics::setRealTimeDebug(bool on) {
    const std::lock_guard lock(m_mutex);
    m_realTimeDebug = on;
}

void ZKAnalytics::pageAppear(const QString& page, const QVariantMap& properties) {
    send(QStringLiteral("enter"),
         {{QStringLiteral("page"), page}, {QStringLiteral("properties"), properties}});
}

void ZKAnalytics::pageDisAppear(const QString& page) {
    send(QStringLiteral("leave"), {{QStringLiteral("page"), page}});
}

void ZKAnalytics::sendControlHit(const QString& page, const QString& control, const QVariantMap& properties) {
    send(QStringLiteral("click"), {{QStringLiteral("page"), page},
                                   {QStringLiteral("control"), control},
                                   {QStringLiteral("properties"), properties}});
}

void ZKAnalytics::sendCustomHit(const QString& label, const QVariantMap& properties) {
    send(QStringLiteral("custom"),
         {{QStringLiteral("label"), label}, {QStringLiteral("properties"), properties}});
}

void ZKAnalytics::sendMonitorRow(const QString& scheme, const QString& table, const QVariantMap& dimensions,
                                 const QVariantMap& measures) {
    send(QStringLiteral("monitor"), {{QStringLiteral("scheme"), scheme},
                                     {QStringLiteral("table"), table},
                                     {QStringLiteral("dimensions"), dimensions},
                                     {QStringLiteral("measures"), measures}});
}

void ZKAnalytics::updateUserAccount(const QString& nick, const QString& userId) {
    send(QStringLiteral("user"), {{QStringLiteral("nick"), nick}, {QStringLiteral("userId"), userId}});
}

void ZKAnalytics::send(const QString& kind, QVariantMap event) {
    event.insert(QStringLiteral("kind"), kind);
    event.insert(QStringLiteral("time"), QDateTime::currentMSecsSinceEpoch());
    const std::lock_guard lock(m_mutex);
    if (m_sink)
        m_sink->take(event);
    if (m_realTimeDebug) {
        const QByteArray text =
            QJsonDocument(QJsonObject::fromVariantMap(event)).toJson(QJsonDocument::Compact);
        LQLog(QStringLiteral("Statistics"), QString::fromUtf8(text),
              LQLogError); // loud: someone asked to see it
    }
}
