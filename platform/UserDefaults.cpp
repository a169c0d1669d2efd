#include "UserDefaults.h"

#include "Paths.h"
#include "PrivateFile.h"
#include "SerialQueue.h"

#include <QCborMap>
#include <QCborValue>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMutex>

using namespace Qt::StringLiterals;

namespace platform {

struct UserDefaults::Private {
    QString path;
    mutable QMutex mutex;
    QVariantMap values;
    bool dirty = false;     // changed since the last write that succeeded began
    bool scheduled = false; // a write is on its way
    bool written = true;
    SerialQueue writer{u"defaults"_s}; // last, so that it finishes first

    void load() {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            return;
        QCborParserError error;
        const auto root = QCborValue::fromCbor(file.readAll(), &error);
        if (error.error == QCborError::NoError && root.isMap()) {
            values = root.toMap().toVariantMap();
            return;
        }
        // Unreadable: start anew, but leave the old file for whoever can mend it.
        QFile::remove(path + u".bad"_s);
        file.rename(path + u".bad"_s);
    }

    void save() {
        QVariantMap snapshot;
        {
            const QMutexLocker lock(&mutex);
            scheduled = false;
            if (!dirty)
                return;
            dirty = false;
            snapshot = values;
        }
        QDir().mkpath(QFileInfo(path).path());
        const auto bytes = QCborValue(QCborMap::fromVariantMap(snapshot)).toCbor();
        const bool ok = writePrivateFile(path, bytes);
        const QMutexLocker lock(&mutex);
        written = ok;
        dirty |= !ok; // the next change or synchronize() tries again
    }

    void change(const QMutexLocker<QMutex>&) {
        dirty = true;
        if (!std::exchange(scheduled, true))
            writer.async([this] { save(); });
    }
};

UserDefaults& UserDefaults::standard() {
    static UserDefaults defaults(paths::preferences() + u"/defaults.cbor"_s);
    return defaults;
}

UserDefaults::UserDefaults(const QString& path) : d_(std::make_unique<Private>()) {
    d_->path = path;
    d_->load();
}

UserDefaults::~UserDefaults() {
    synchronize();
}

QVariant UserDefaults::value(const QString& key, const QVariant& fallback) const {
    const QMutexLocker lock(&d_->mutex);
    return d_->values.value(key, fallback);
}

bool UserDefaults::contains(const QString& key) const {
    const QMutexLocker lock(&d_->mutex);
    return d_->values.contains(key);
}

void UserDefaults::setValue(const QString& key, const QVariant& value) {
    const QMutexLocker lock(&d_->mutex);
    if (!value.isValid())
        d_->values.remove(key);
    else if (d_->values.value(key) != value || !d_->values.contains(key))
        d_->values.insert(key, value);
    else
        return;
    d_->change(lock);
}

void UserDefaults::remove(const QString& key) {
    setValue(key, {});
}

bool UserDefaults::synchronize() {
    d_->writer.sync([this] { d_->save(); });
    const QMutexLocker lock(&d_->mutex);
    return d_->written;
}

} // namespace platform
