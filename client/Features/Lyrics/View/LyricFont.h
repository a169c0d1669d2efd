#pragma once

#include <QFont>

// Fonts by the names that settings keep ("PingVaroSC-Regular"). This desktop has
// them under other names, or others in their place.
namespace LyricFont {

// Nothing when it isn't installed, nor what stands in for it.
std::optional<QFont> find(const QString& name, int pixels);
// The regular one for what isn't there.
QFont named(const QString& name, int pixels);

} // namespace LyricFont
