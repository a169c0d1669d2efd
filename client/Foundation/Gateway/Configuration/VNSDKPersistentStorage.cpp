#include "VNSDKPersistentStorage.h"

#include "PropertyList.h"
#include "platform/Paths.h"
#include "platform/PrivateFile.h"

#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

VNSDKPersistentStorage& VNSDKPersistentStorage::storageWithoutICloudBackup() {
    static VNSDKPersistentStorage storage(platform::paths::caches() + u"/persistent_storage.cache"_s);
    return storage;
}

VNSDKPersistentStorage::VNSDKPersistentStorage(const QString& path) : path_(path) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly))
        values_ = propertylist::read(file.readAll()).value_or(QVariantMap());
}

QVariant VNSDKPersistentStorage::value(const QString& key) const {
    const QMutexLocker lock(&mutex_);
    return values_.value(key);
}

void VNSDKPersistentStorage::setValue(const QString& key, const QVariant& value) {
    const QMutexLocker lock(&mutex_);
    values_.insert(key, value);
}

void VNSDKPersistentStorage::remove(const QString& key) {
    const QMutexLocker lock(&mutex_);
    values_.remove(key);
}

void VNSDKPersistentStorage::flush() const {
    const QMutexLocker lock(&mutex_);
    QDir().mkpath(QFileInfo(path_).path());
    platform::writePrivateFile(path_, propertylist::write(values_));
}
