#pragma once

#include <QMutex>
#include <QVariantMap>

// Small values that the gateway client keeps in a property-list file. Changes
// reach the file with flush(). Callable from any thread.
class VNSDKPersistentStorage {
public:
    inline static const QString timestampOffsetKey =
        QStringLiteral("server time date offset key in userDefaults");

    static VNSDKPersistentStorage& storageWithoutICloudBackup();
    explicit VNSDKPersistentStorage(const QString& path);

    QVariant value(const QString& key) const;
    void setValue(const QString& key, const QVariant& value);
    void remove(const QString& key);
    void flush() const;

private:
    const QString path_;
    mutable QMutex mutex_;
    QVariantMap values_;
};
