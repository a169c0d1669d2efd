/*
 * Builds the cache's shared state from settings and saved files, and makes the changes that touch
 * several parts of it. Prefix rules decide which app names are valid; updatePrefixes and
 * registerApp apply them to packages. Readers take a published snapshot, while an update of the
 * rules merges into a new one and publishes that.
 */
#include "PlinthStore.h"

#include <QStorageInfo>

using namespace Qt::StringLiterals;

namespace {

const QString prefixesName = u"prefixes"_s;

template <class Record>
Record fresh(const PlinthSettings& settings) {
    Record record;
    record.env = settings.environment;
    record.locale = settings.locale;
    return record;
}

} // namespace

// Members are initialised in the order of their declaration: files and signature must stay ahead
// of those built from them.
PlinthStore::PlinthStore(const PlinthSettings& settings)
    : settings(settings), files(settings.rootFolder), signature(settings.certificate),
      common(files, u"pcommon"_s, fresh<PlinthCommonConfig>(settings)),
      customs(files, u"customs"_s, fresh<PlinthCustomsConfig>(settings)), statistics(files),
      resources(signature), packages(files, fresh<PlinthPackageConfig>(settings)),
      prefixes_(fresh<PlinthPrefixesConfig>(settings)) {
    const auto saved = files.readConfigFile(prefixesName);
    if (!saved)
        return;
    auto rules = prefixes()->mergeWithConfig(
        PlinthPrefixesConfig::fromDocument(*saved, fresh<PlinthPrefixesConfig>(settings)));
    if (auto* const merged = std::get_if<PlinthPrefixesConfig>(&rules))
        prefixes_.set(std::move(*merged));
}

std::optional<LQError> PlinthStore::updatePrefixes(const QJsonObject& document) {
    // Held from reading the old rules to publishing the new, or two merges could start from the
    // same rules and one be lost.
    const std::lock_guard lock(prefixesMutex_);
    auto rules = prefixes()->mergeWithConfig(
        PlinthPrefixesConfig::fromDocument(document, fresh<PlinthPrefixesConfig>(settings)));
    if (const auto* const error = std::get_if<LQError>(&rules))
        return *error;
    const auto merged = std::get<PlinthPrefixesConfig>(std::move(rules));
    prefixes_.set(merged);
    (void)files.writeConfigFile(prefixesName, QZVSerializable::toDictionary(merged));
    if (merged.type == PlinthConfig::Full)
        packages.update([merged](PlinthPackageConfigBuilder& builder) {
            for (const QString& name : builder.config.apps.keys()) {
                // Apps for which isPlinth1() holds are kept even if the new rules don't cover
                // them.
                if (!merged.isValidAppName(name) && !builder.config.app(name)->isPlinth1())
                    builder.markAppDelete(name);
            }
        });
    return {};
}

quint64 PlinthStore::freeBytes() const {
    // bytesAvailable() is -1 for an invalid volume; unclamped, it would turn into a huge unsigned
    // number.
    return quint64(std::max<qint64>(QStorageInfo(settings.rootFolder).bytesAvailable(), 0));
}

std::optional<PlinthAppConfig> PlinthStore::app(const QString& name) const {
    const auto current = packages.current();
    const PlinthAppConfig* const app = current->config.app(name);
    // A copy, since the pointer leads into a snapshot that `current` may be the last to hold.
    return app ? std::optional(*app) : std::nullopt;
}

void PlinthStore::registerApp(const QString& name) {
    constexpr double enoughVisits = 2;
    const auto known = app(name);
    // With an accessCount of 1 an ignored app stays ignored; with 2 it is set back to Normal
    // below.
    const bool isMissed =
        known && known->status == PlinthAppConfig::Ignored && statistics.accessCount(name) >= enoughVisits;
    if ((known && !isMissed) || !prefixes()->isValidAppName(name))
        return;
    packages.update([name](PlinthPackageConfigBuilder& builder) {
        // Looked up again, as another thread may have added the app since the check above; its
        // entry must not be replaced.
        if (builder.config.app(name))
            return builder.setStatus(name, PlinthAppConfig::Normal);
        PlinthAppConfig app;
        app.name = name;
        app.isOptional = true;
        builder.config.apps.insert(name, app);
    });
    customs.resetConfig();
}

void PlinthStore::resetConfig() {
    common.resetConfig();
    customs.resetConfig();
    packages.resetConfig();
    prefixes_.set(fresh<PlinthPrefixesConfig>(settings));
}
