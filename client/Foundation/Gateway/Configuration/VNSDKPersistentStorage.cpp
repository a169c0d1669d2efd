#include "VNSDKPersistentStorage.h"

#include "PropertyList.h"
#include "platform/Paths.h"
#include "platform/PrivateFile.h"

#include <QDir>
#include <QFileInfo>

VNSDKPersistentStorage& VNSDKPersistentStorage::storageWithoutICloudBackup() {
    static VNSDKPersistentStorage storage(platform::paths::caches() +
                                          QStringLiteral("/persistent_storage.cache"));
    return storage;
}

VNSDKPersistentStorage::VNSDKPersistentStorage(const QString& path) : m_path(path) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly))
        m_values = propertylist::read(file.readAll()).value_or(QVariantMap());
}

QVariant VNSDKPersistentStorage::value(const QString& key) const {
    const QMutexLocker lock(&m_mutex);
    return m_values.value(key);
}

void VNSDKPersistentStorage::setValue(const QString& key, const QVariant& value) {
    const QMutexLocker lock(&m_mutex);
    m_values.insert(key, value);
}

void VNSDKPersistentStorage::remove(const QString& key) {
    const QMutexLocker lock(&m_mutex);
    m_values.remove(key);
}

void VNSDKPersistentStorage::flush() const {
    const QMutexLocker lock(&m_mutex);
    QDir().mkpath(QFileInfo(m_path).path());
    platform::writePrivateFile(m_path, propertylist::write(m_values));
}
