/*
 * Holds the lookups in the table of apps and the steps by which the builder changes its own copy
 * of that table and of the digest map. A document enters through mergeConfig, which first settles
 * the apps the document leaves out and then passes its entries one by one to mergeAppConfig.
 * Installation results arrive separately through setInstalled and updatePlinth. Table and map are
 * tied by app name: when a first-generation app loses its installation or its entry, its name has
 * to leave the map too.
 */
#include "PlinthPackageConfig.h"

#include "WebCache/QZVUtils.h"

#include <algorithm>

using namespace Qt::StringLiterals;

// The pointer leads into the map itself, so it holds only until the table is changed or destroyed.
const PlinthAppConfig* PlinthPackageConfig::app(const QString& name) const {
    const auto found = apps.constFind(name);
    return found == apps.cend() ? nullptr : &*found;
}

QList<PlinthAppConfig> PlinthPackageConfig::installedApps() const {
    QList<PlinthAppConfig> found;
    std::ranges::copy_if(apps, std::back_inserter(found), &PlinthAppConfig::isInstalled);
    return found;
}

QList<PlinthAppConfig> PlinthPackageConfig::validOptionalApps() const {
    QList<PlinthAppConfig> found;
    std::ranges::copy_if(apps, std::back_inserter(found),
                         [](const PlinthAppConfig& app) { return app.isOptional && app.isValid(); });
    return found;
}

const std::vector<QZVProperty<PlinthPackageConfig>>& PlinthPackageConfig::properties() {
    static const auto list = with<PlinthPackageConfig>(
        {QZVSerializable::property<PlinthPackageConfig, &PlinthPackageConfig::apps>("apps")});
    return list;
}

void PlinthPackageConfigBuilder::mergeConfig(const PlinthPackageConfig& document) {
    // Apps of another environment are dropped with what was known of their installation; the
    // document's apps then enter as new ones.
    if (document.env != config.env)
        config.apps.clear();
    if (!QZVUtils::compareVersion(config.version, document.version, false)) {
        config.version = document.version;
        config.type = document.type;
    }
    config.env = document.env;
    config.locale = document.locale;
    // A full document also speaks through what it omits. An omitted first-generation app is marked
    // deleted, while another app keeps its entry and merely becomes optional.
    if (document.type == PlinthConfig::Full) {
        for (PlinthAppConfig& app : config.apps) {
            if (document.apps.contains(app.name))
                continue;
            if (app.isPlinth1())
                app.flag |= PlinthAppConfig::deletedFlag;
            else
                app.isOptional = true; // asked for by itself from now on
        }
    }
    for (const PlinthAppConfig& app : document.apps)
        mergeAppConfig(app);
}

// Taken by value, because a new app may get its notificationTime filled in before it is stored.
void PlinthPackageConfigBuilder::mergeAppConfig(PlinthAppConfig app) {
    if (!app.hasSafeNames())
        return;
    const auto known = config.apps.find(app.name);
    const bool isKnown = known != config.apps.end();
    const double now = QZVUtils::now() * 1000;
    // A deletion takes two steps for a required app that isn't first generation: the first
    // announcement makes it optional, a second one finds it optional and sets deletedFlag. An
    // invalid type sets the flag at once. The entry itself stays in the table, and an unknown app
    // isn't added just to be deleted.
    if (!app.isValidAppType() || app.isDeleted()) {
        if (!isKnown)
            return;
        if (!app.isValidAppType() || known->isOptional || known->isPlinth1())
            known->flag |= PlinthAppConfig::deletedFlag;
        else
            known->isOptional = true;
        return;
    }
    if (!isKnown) {
        if (app.notificationTime == 0)
            app.notificationTime = now;
        config.apps.insert(app.name, app);
        return;
    }
    // Only two non-empty, different prefixes count as a move; an announcement without a prefix
    // doesn't. After a move the installed version no longer counts, and the announced data is
    // taken whatever its seq. This runs before the flag is replaced, so the map is cleaned by the
    // generation the app had until now.
    const bool isMoved =
        !known->zipPrefix.isEmpty() && !app.zipPrefix.isEmpty() && known->zipPrefix != app.zipPrefix;
    if (isMoved)
        removeAppInstallationInfo(app.name);
    // Both sides must say optional: a known optional app announced as required gives true &&
    // false, so it becomes required, and a later optional announcement doesn't turn it back.
    known->isOptional = known->isOptional && app.isOptional;
    // Optionality and flag are taken even from an announcement that isn't newer; the whole flag is
    // replaced, an earlier deletion mark included. With a known seq of 5, another 5 stops below,
    // and 6 goes on to the version data.
    known->flag = app.flag;
    if (!isMoved && known->seq >= app.seq)
        return;
    known->version = app.version;
    known->seq = app.seq;
    known->publishTime = app.publishTime;
    known->zipPrefix = app.zipPrefix;
    known->notificationTime = now;
}

void PlinthPackageConfigBuilder::setStatus(const QString& name, PlinthAppConfig::Status status) {
    if (const auto app = config.apps.find(name); app != config.apps.end())
        app->status = status;
}

void PlinthPackageConfigBuilder::markAppDelete(const QString& name) {
    if (const auto app = config.apps.find(name); app != config.apps.end())
        app->flag |= PlinthAppConfig::deletedFlag;
}

void PlinthPackageConfigBuilder::setInstalled(const QString& name, const QString& version, quint64 seq,
                                              const PlinthAppInfo& info) {
    const auto app = config.apps.find(name);
    // An installation without a seq or a version is ignored, since zero and empty are what
    // removeAppInstallationInfo leaves for an app that isn't installed.
    if (app == config.apps.end() || seq == 0 || version.isEmpty())
        return;
    app->installedVersion = version;
    app->installedSeq = seq;
    app->isDamaged = false;
    app->mergeAppInfo(info);
}

void PlinthPackageConfigBuilder::removeAppInstallationInfo(const QString& name) {
    const auto app = config.apps.find(name);
    if (app == config.apps.end())
        return;
    app->installedVersion.clear();
    app->installedSeq = 0;
    if (app->isPlinth1())
        removePlinthMap(name);
}

void PlinthPackageConfigBuilder::removeApp(const QString& name) {
    // The generation is read from the entry, so the map has to be cleaned before the entry goes.
    if (const PlinthAppConfig* const app = config.app(name); app && app->isPlinth1())
        removePlinthMap(name);
    config.apps.remove(name);
}

void PlinthPackageConfigBuilder::updatePlinth(const QString& name, const QStringList& digests,
                                              bool isIncrement) {
    // A full update forgets the digests of the former package first; an increment adds to them.
    if (!isIncrement)
        removePlinthMap(name);
    for (const QString& digest : digests) {
        QStringList& names = plinthMap[digest];
        // A new holder goes to the front: [A] becomes [B, A] when B brings the same digest. In an
        // increment, a name already listed keeps its place.
        if (!names.contains(name))
            names.prepend(name);
    }
}

void PlinthPackageConfigBuilder::removePlinthMap(const QString& name) {
    // The predicate edits the list in place and then reports whether it is empty, so a digest
    // without holders leaves the map in the same pass.
    erase_if(plinthMap, [&](const auto& entry) {
        entry.value().removeAll(name);
        return entry.value().isEmpty();
    });
}

void PlinthPackageConfigBuilder::removeInvalidPlinthMap() {
    erase_if(plinthMap, [this](const auto& entry) {
        entry.value().removeIf([this](const QString& name) {
            const PlinthAppConfig* const app = config.app(name);
            return !app || !app->isPlinth1();
        });
        return entry.value().isEmpty();
    });
}
