#pragma once

#include <QString>

namespace platform {

// "Debian GNU/Linux"
QString systemName();

// The address of the network device that leads outside, as "00:1A:2B:3C:4D:5E";
// empty without one.
QString hardwareAddress();

} // namespace platform
