/*
 * Brings a document's version and type into their allowed forms; a full record without a time gets
 * the present one.
 */
#include "PlinthConfig.h"

#include "WebCache/QZVUtils.h"

void PlinthConfig::setVersion(const QJsonValue& value) {
    version = value.toString().isEmpty() ? PlinthConfigDefaultVersion : value.toString();
}

void PlinthConfig::setType(qint64 value) {
    type = value == Full ? Full : Incremental;
    if (type == Full && lastFullUpdate <= 0)
        lastFullUpdate = QZVUtils::now();
}
