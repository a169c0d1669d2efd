#pragma once

#include "WebCache/Config/PlinthAppConfig.h"

// Makes a whole version in the new folder `target`: the installed one, less what
// the increment removes, with the increment's files. Neither source changes, but
// the files may be shared: nobody may write into them. Throws std::filesystem::filesystem_error.
void mergeIncrement(const QString& installed, const QString& increment, const PlinthAppInfo& info,
                    const QString& target);
