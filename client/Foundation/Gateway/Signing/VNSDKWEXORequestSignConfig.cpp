#include "VNSDKWEXORequestSignConfig.h"

#include <QReadWriteLock>
#include <QSet>

namespace VNSDKWEXORequestSignConfig {
namespace {

QReadWriteLock lock;

QSet<QString>& names() {
    static QSet<QString> names;
    return names;
}

} // namespace

void addEcodeSignAPI(const QStringList& apis) {
    const QWriteLocker locker(&lock);
    for (const QString& api : apis)
        names().insert(api.toLower());
}

bool needLoginSignForMethod(const QString& api) {
    const QReadLocker locker(&lock);
    return names().contains(api.toLower());
}

} // namespace VNSDKWEXORequestSignConfig
