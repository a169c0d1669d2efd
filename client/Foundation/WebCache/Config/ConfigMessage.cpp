#include "ConfigMessage.h"

#include <QJsonDocument>
#include <QVersionNumber>

using namespace Qt::StringLiterals;

namespace {

AnnouncedVersions versionsOf(const QJsonObject& object, const QMap<ConfigKind, QString>& names) {
    AnnouncedVersions versions;
    for (auto name = names.begin(); name != names.end(); ++name) {
        if (const QJsonValue version = object[*name]; version.isString())
            versions.insert(name.key(), version.toString());
    }
    return versions;
}

bool isFor(const QJsonObject& item, const QString& appVersion) {
    const QString start = item["s"_L1].toString(), end = item["e"_L1].toString();
    const auto isBound = [](const QString& version) { return !version.isEmpty() && version != "*"_L1; };
    const auto application = QVersionNumber::fromString(appVersion);
    if (isBound(start) && QVersionNumber::fromString(start) > application)
        return false;
    if (!isBound(end))
        return true;
    // The end doesn't belong to it, unless it is all there is.
    const int order = QVersionNumber::compare(QVersionNumber::fromString(end), application);
    return order > 0 || (order == 0 && start == end);
}

} // namespace

AnnouncedVersions versionsOfEntry(const QJsonObject& entry) {
    return versionsOf(entry, {{ConfigKind::Common, u"common"_s},
                              {ConfigKind::Package, u"package"_s},
                              {ConfigKind::Customs, u"customs"_s},
                              {ConfigKind::Prefixes, u"prefixes"_s}});
}

AnnouncedVersions versionsOfMessage(const QByteArray& message, const QString& appVersion) {
    for (const QJsonValue item : QJsonDocument::fromJson(message).array()) {
        const auto versions = versionsOf(
            item.toObject(),
            {{ConfigKind::Package, u"v"_s}, {ConfigKind::Customs, u"v0"_s}, {ConfigKind::Prefixes, u"v1"_s}});
        if (!versions.isEmpty() && isFor(item.toObject(), appVersion))
            return versions;
    }
    return {};
}
