#pragma once

#include "WebCache/Config/PlinthAppConfig.h"
#include "WebCache/Config/PlinthCommonConfig.h"
#include "WebCache/PlinthSettings.h"

// How an app's next package is packed.
quint64 packageEncryption(const PlinthAppConfig& app, const PlinthCommonConfig& common,
                          const PlinthSettings& settings);
// Where it lies; null when the record doesn't say enough.
QString packageUrl(const PlinthAppConfig& app, const PlinthCommonConfig& common,
                   const PlinthSettings& settings);
