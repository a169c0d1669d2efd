/*
 * Tells whether the app key permits fetching.
 */
#include "PlinthSettings.h"

#include <algorithm>

bool PlinthSettings::isValidAppKey() const {
    // all_of accepts an empty key, so emptiness is tested apart.
    return useWexoInterface ||
           (!appKey.isEmpty() && std::ranges::all_of(appKey, [](QChar c) { return c >= u'0' && c <= u'9'; }));
}
