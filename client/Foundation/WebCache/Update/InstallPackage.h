#pragma once

#include "WebCache/Config/PlinthPackageConfigMeta.h"

class PlinthStore;

// Puts a package's whole version folder in place of what is installed, and makes
// the change of the table that says so. The folder must lie on the apps' volume.
// At every moment, also after a crash, the folder that the table names is whole.
std::optional<LQError> installPackage(PlinthStore& store, const PlinthAppConfig& app, const QString& folder,
                                      const PlinthPackageConfigMeta::Change& change);

// What an earlier installation left in the app's folder.
void removeOtherVersions(const QString& appPath, const QString& version);
