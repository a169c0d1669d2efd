#pragma once

#include <string>

namespace service {

// A PNG of that many pixels a side; empty when the text is too long.
std::string drawQrCode(const std::string& text, int side);

} // namespace service
