#pragma once

#include <QString>

namespace platform {

// 36 characters in upper case, 8-4-4-4-12; the same for every user and run on
// this machine and useless for finding the machine's own identifier.
QString machineIdentifier();

} // namespace platform
