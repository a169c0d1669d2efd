#include "ZKAnalytics.h"

#include "Base/Core/LQLogFactory.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

ZKAnalytics& ZKAnalytics::getInstance() {
    static ZKAnalytics analytics;
    return analytics;
}

void ZKAnalytics::setSink(std::shared_ptr<ZKAnalyticsSink> sink) {
    const std::lock_guard lock(mutex_);
    sink_ = std::move(sink);
}

void ZKAnalytics::setRealTimeDebug(bool on) {
    const std::lock_guard lock(mutex_);
    realTimeDebug_ = on;
}

void ZKAnalytics::pageAppear(const QString& page, const QVariantMap& properties) {
    send(u"enter"_s, {{u"page"_s, page}, {u"properties"_s, properties}});
}

void ZKAnalytics::pageDisAppear(const QString& page) {
    send(u"leave"_s, {{u"page"_s, page}});
}

void ZKAnalytics::sendControlHit(const QString& page, const QString& control, const QVariantMap& properties) {
    send(u"click"_s, {{u"page"_s, page}, {u"control"_s, control}, {u"properties"_s, properties}});
}

void ZKAnalytics::sendCustomHit(const QString& label, const QVariantMap& properties) {
    send(u"custom"_s, {{u"label"_s, label}, {u"properties"_s, properties}});
}

void ZKAnalytics::updateUserAccount(const QString& nick, const QString& userId) {
    send(u"user"_s, {{u"nick"_s, nick}, {u"userId"_s, userId}});
}

void ZKAnalytics::send(const QString& kind, QVariantMap event) {
    event.insert(u"kind"_s, kind);
    event.insert(u"time"_s, QDateTime::currentMSecsSinceEpoch());
    const std::lock_guard lock(mutex_);
    if (sink_)
        sink_->take(event);
    if (realTimeDebug_) {
        const QByteArray text =
            QJsonDocument(QJsonObject::fromVariantMap(event)).toJson(QJsonDocument::Compact);
        LQLog(u"Statistics"_s, QString::fromUtf8(text),
              LQLogError); // loud: someone asked to see it
    }
}
