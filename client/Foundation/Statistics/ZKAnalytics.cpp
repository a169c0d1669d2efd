/*
 * Turns each kind of use into a map of its own fields, which send completes with kind, time, key
 * and channel and passes to the sink. One mutex guards the identity, the sink and the debug flag.
 * Identity and sink have to be set before the first event: until then events carry an empty key
 * and channel, and without a sink they are dropped.
 */
#include "ZKAnalytics.h"

#include "Base/Core/LQLogFactory.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {
const QString logFlag = u"Statistics"_s;
}

ZKAnalytics& ZKAnalytics::getInstance() {
    static ZKAnalytics analytics;
    return analytics;
}

void ZKAnalytics::setIdentity(const Identity& identity) {
    const std::lock_guard lock(mutex_);
    identity_ = identity;
}

ZKAnalytics::Identity ZKAnalytics::identity() const {
    const std::lock_guard lock(mutex_);
    return identity_;
}

void ZKAnalytics::setSink(std::shared_ptr<ZKAnalyticsSink> sink) {
    const std::lock_guard lock(mutex_);
    // If this was the last reference to the old sink, it is destroyed under the lock, so its
    // destructor must not call back into this object.
    sink_ = std::move(sink);
}

void ZKAnalytics::setRealTimeDebug(bool on) {
    const std::lock_guard lock(mutex_);
    realTimeDebug_ = on;
    LQLogFactory& log = LQLogFactory::sharedInstance();
    log.setLogLevel(on ? LQLogDebug : LQLogNothing, logFlag);
    log.registerExternalLog(on ? std::make_shared<LQConsoleLogger>() : nullptr, logFlag);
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

void ZKAnalytics::sendMonitorRow(const QString& scheme, const QString& table, const QVariantMap& dimensions,
                                 const QVariantMap& measures) {
    send(u"monitor"_s, {{u"scheme"_s, scheme},
                        {u"table"_s, table},
                        {u"dimensions"_s, dimensions},
                        {u"measures"_s, measures}});
}

void ZKAnalytics::updateUserAccount(const QString& nick, const QString& userId) {
    send(u"user"_s, {{u"nick"_s, nick}, {u"userId"_s, userId}});
}

void ZKAnalytics::send(const QString& kind, QVariantMap event) {
    event.insert(u"kind"_s, kind);
    // Taken before the lock, so events of two threads can reach the sink in another order than
    // their times.
    event.insert(u"time"_s, QDateTime::currentMSecsSinceEpoch());
    // Held while the sink runs, which is what brings it one event at a time. The mutex isn't
    // recursive: a sink that reports an event or asks for the identity from within take would
    // deadlock.
    const std::lock_guard lock(mutex_);
    event.insert(u"appKey"_s, identity_.appKey);
    event.insert(u"channel"_s, identity_.channel);
    if (sink_)
        sink_->take(event);
    if (realTimeDebug_) {
        const QByteArray text =
            QJsonDocument(QJsonObject::fromVariantMap(event)).toJson(QJsonDocument::Compact);
        LQLog(logFlag, QString::fromUtf8(text));
    }
}
