#include "PlinthAppConfig.h"

#include "WebCache/Files/QZVFile.h"

#include <QSet>

using namespace Qt::StringLiterals;
using namespace QZVSerializable;

const std::vector<QZVProperty<PlinthAppInfo>>& PlinthAppInfo::properties() {
    using Record = PlinthAppInfo;
    static const std::vector<QZVProperty<Record>> list{
        property<Record, &Record::seq>("seq"),
        property<Record, &Record::mappingUrl>("mappingUrl"),
        property<Record, &Record::addFolders>("addFolders"),
        property<Record, &Record::removedFolders>("removedFolders"),
        property<Record, &Record::removedRes>("removedRes"),
        property<Record, &Record::metriva>("metriva"),
    };
    return list;
}

namespace {

using Record = PlinthAppConfig;

QString withSlash(const QString& prefix) {
    return prefix.isEmpty() || prefix.endsWith(u'/') ? prefix : prefix + u'/';
}

QString normalMappingUrl(const QString& url) {
    return withSlash(url.isEmpty() || url.startsWith("//"_L1) ? url : u"//"_s + url);
}

constexpr auto setVersion = [](Record& record, const QJsonValue& value) {
    record.version = value.toString().isEmpty() ? u"0"_s : value.toString();
};
constexpr auto setZipPrefix = [](Record& record, const QJsonValue& value) {
    record.zipPrefix = withSlash(value.toString());
};
constexpr auto setMappingUrl = [](Record& record, const QJsonValue& value) {
    record.mappingUrl = normalMappingUrl(value.toString());
};
constexpr auto setInstalledVersion = [](Record& record, const QJsonValue& value) {
    record.installedVersion = value.toString();
};
constexpr auto setStatus = [](Record& record, const QJsonValue& value) {
    record.status = value.toInteger() == Record::Ignored ? Record::Ignored : Record::Normal;
};

} // namespace

const std::vector<QZVProperty<Record>>& Record::properties() {
    static const std::vector<QZVProperty<Record>> list{
        property<Record, &Record::name>("name"),
        property<Record, &Record::version, setVersion>("v"),
        property<Record, &Record::seq>("s"),
        property<Record, &Record::publishTime>("t"),
        property<Record, &Record::notificationTime>("notificationTime"),
        property<Record, &Record::flag>("f"),
        property<Record, &Record::zipPrefix, setZipPrefix>("z"),
        property<Record, &Record::mappingUrl, setMappingUrl>("mappingUrl"),
        property<Record, &Record::folders>("folders"),
        property<Record, &Record::metriva>("metriva"),
        property<Record, &Record::isOptional>("isOptional"),
        property<Record, &Record::installedVersion, setInstalledVersion>("installedVersion"),
        property<Record, &Record::installedSeq>("installedSeq"),
        property<Record, &Record::status, setStatus>("status"),
        property<Record, &Record::preview>("preview"),
        property<Record, &Record::isDamaged>("isDamaged"),
    };
    return list;
}

PlinthAppConfig PlinthAppConfig::fromDictionary(const QJsonObject& record, const QString& name) {
    PlinthAppConfig app;
    fill(app, record);
    app.name = name;
    return app;
}

bool PlinthAppConfig::hasSafeNames() const {
    return isSafePathComponent(name) && isSafePathComponent(version) &&
           (installedVersion.isEmpty() || isSafePathComponent(installedVersion));
}

void PlinthAppConfig::mergeAppInfo(const PlinthAppInfo& info) {
    mappingUrl = normalMappingUrl(info.mappingUrl);
    metriva = info.metriva;
    for (const QString& folder : info.removedFolders)
        folders.removeAll(folder);
    folders += info.addFolders;
    folders.removeDuplicates();
}
