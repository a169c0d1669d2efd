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

    // Who tells of the use. Every event names the key and the channel; the secret is for
    // sinks that have to prove it.
    struct Identity {
        QString appKey;
        QString secret;
        QString channel;
    };
    void setIdentity(const Identity& identity);
    Identity identity() const;

    void setSink(std::shared_ptr<ZKAnalyticsSink> sink);
    // Also shows each event in a log of its own, whatever the client's log leaves out.
    void setRealTimeDebug(bool on);

    void pageAppear(const QString& page, const QVariantMap& properties);
    void pageDisAppear(const QString& page);
    void sendControlHit(const QString& page, const QString& control, const QVariantMap& properties);
    void sendCustomHit(const QString& label, const QVariantMap& properties);
    void sendMonitorRow(const QString& scheme, const QString& table, const QVariantMap& dimensions,
                        const QVariantMap& measures);
    void updateUserAccount(const QString& nick, const QString& userId);

private:
    void send(const QString& kind, QVariantMap event);

    mutable std::mutex mutex_;
    Identity identity_;
    std::shared_ptr<ZKAnalyticsSink> sink_;
    bool realTimeDebug_ = false;
};
