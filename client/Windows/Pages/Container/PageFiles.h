#pragma once

#include "Base/Utils/LQURLUtils.h"

#include <algorithm>
#include <array>

// Scripts, styles and pictures: parts of pages rather than pages.
inline bool isPageFile(const QUrl& url) {
    static constexpr std::array endings{".js", ".css", ".png", ".tiff", ".gif", ".jpg"};
    const QString address = LQURLUtils::withOutParameters(url).toLower();
    return std::ranges::any_of(endings, [&](const char* e) { return address.endsWith(QLatin1String(e)); });
}
