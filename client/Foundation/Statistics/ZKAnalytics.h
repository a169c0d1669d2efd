#pragma once

#include <QVariantMap>

#include <memory>
#include <mutex>

// Takes usage events. Called from any thread, one event at a time.
class ZKAnalyticsSink {
public:
    virtual ~ZKAnalyticsSink() = default;
    virtual void take(const QVariantMap& event) = 0;
};

// The statistics service's side of LQStatistics. Events go to one sink; the
// usual one keeps the latest in a file on this machine and sends nothing.
// Callable from any thread.
class ZKAnalytics {
public:
    static ZKAnalytics& getInstance();

    void setSink(std::shared_ptr<ZKAnalyticsSink> sink);
    // Also shows each event in the log.
    void setRealTimeDebug(bool on);

    void pageAppear(const QString& page, const QVariantMap& properties);
    void pageDisAppear(const QString& page);
    void sendControlHit(const QString& page, const QString& control, const QVariantMap& properties);
    void sendCustomHit(const QString& label, const QVariantMap& properties);
    void updateUserAccount(const QString& nick, const QString& userId);

private:
    void send(const QString& kind, QVariantMap event);

    std::mutex mutex_;
    std::shared_ptr<ZKAnalyticsSink> sink_;
    bool realTimeDebug_ = false;
};
