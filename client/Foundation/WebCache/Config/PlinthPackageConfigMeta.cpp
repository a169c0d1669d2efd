/*
 * Keeps the table of apps and the digest map together as one published snapshot, and carries their
 * changes to disk. A change runs in apply on a builder filled from the latest snapshot; the result
 * is written first and published only if the writing succeeded. After construction, changes and
 * resets go through queue_, so no two of them start from the same snapshot and lose each other's
 * work. Readers take current() without the queue and keep a consistent pair for as long as they
 * hold it.
 */
#include "PlinthPackageConfigMeta.h"

#include "Base/Core/LQLogFactory.h"

using namespace Qt::StringLiterals;

namespace {

QJsonObject toJson(const PlinthMap& map) {
    QJsonObject json;
    for (auto entry = map.begin(); entry != map.end(); ++entry)
        json.insert(entry.key(), QJsonArray::fromStringList(entry.value()));
    return json;
}

PlinthMap toMap(const QJsonObject& json) {
    PlinthMap map;
    for (auto entry = json.begin(); entry != json.end(); ++entry)
        QZVSerializable::read(map[entry.key()], entry.value());
    return map;
}

} // namespace

PlinthPackageConfigMeta::PlinthPackageConfigMeta(const QZVFile& files,
                                                 const PlinthPackageConfig& defaultConfig)
    : files_(files), default_(defaultConfig), current_({defaultConfig, {}}) {
    // The saved table is merged over the defaults by the same rules as a document. Without a saved
    // map the builder starts with an empty one, without a saved table with the defaults.
    PlinthPackageConfigBuilder builder(default_,
                                       toMap(files.readConfigFile(u"plinthMap"_s).value_or(QJsonObject())));
    if (const auto saved = files.readConfigFile(u"package"_s))
        builder.mergeConfig(configFromDictionary(*saved, default_));
    builder.config.lastFullUpdate = 0;
    builder.config.setType(builder.config.type);
    current_.set({std::move(builder.config), std::move(builder.plinthMap)});
}

bool PlinthPackageConfigMeta::apply(const Change& change) {
    const auto before = current_.get();
    PlinthPackageConfigBuilder builder(before->config, before->plinthMap);
    change(builder);
    builder.config.lastFullUpdate = 0;
    builder.config.setType(builder.config.type);
    // An unchanged map isn't written again. A changed one goes first, and if that fails the
    // table's file isn't touched.
    const bool isMapSaved = builder.plinthMap == before->plinthMap ||
                            files_.writeConfigFile(u"plinthMap"_s, toJson(builder.plinthMap));
    if (!isMapSaved || !files_.writeConfigFile(u"package"_s, QZVSerializable::toDictionary(builder.config))) {
        LQLog(u"Plinth"_s, u"Plinth: The table of packages couldn't be saved"_s, LQLogWarn);
        return false;
    }
    current_.set({std::move(builder.config), std::move(builder.plinthMap)});
    return true;
}

// The change is moved into the task because it runs after this call has returned. Its outcome
// reaches nobody but the log.
void PlinthPackageConfigMeta::update(Change change) {
    queue_.async([this, change = std::move(change)] { apply(change); });
}

bool PlinthPackageConfigMeta::updateSync(const Change& change) {
    bool saved = false;
    // Capturing by reference is possible here because sync returns only after the task has run.
    queue_.sync([&] { saved = apply(change); });
    return saved;
}

quint64 PlinthPackageConfigMeta::updateConfig(const QJsonObject& document) {
    const auto announced = configFromDictionary(document, default_);
    (void)updateSync([&](PlinthPackageConfigBuilder& builder) { builder.mergeConfig(announced); });
    // Counts the apps in the document, whether or not the change was saved.
    return quint64(announced.apps.size());
}

void PlinthPackageConfigMeta::resetConfig() {
    // Queued as well, so that a change in progress can't publish its older table over the reset.
    queue_.sync([this] { current_.set({default_, {}}); });
}
