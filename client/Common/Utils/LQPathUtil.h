#pragma once

#include <QString>

namespace LQPathUtil {

/// The client's own folder for what must last. It need not exist yet.
QString applicationSupportDirectory();
/// Where downloaded pictures are kept.
QString imageCacheDirectory();

} // namespace LQPathUtil
