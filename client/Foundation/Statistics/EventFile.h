#pragma once

#include "ZKAnalytics.h"
#include "platform/SerialQueue.h"

// Keeps the latest events, one JSON object a line. A full file becomes the
// older one and a new one begins, so the two never hold more than twice the limit.
class EventFile : public ZKAnalyticsSink {
public:
    explicit EventFile(const QString& path, qint64 limit = 1 << 20);
    void take(const QVariantMap& event) override;

private:
    void write(const QVariantMap& event) const;

    const QString path_;
    const qint64 limit_;
    platform::SerialQueue queue_{QStringLiteral("statistics")};
};
