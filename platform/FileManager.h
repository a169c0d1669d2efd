#pragma once

#include <QString>

namespace platform {

// Shows the file, selected, in the desktop's file manager.
void revealFile(const QString& path);

} // namespace platform
