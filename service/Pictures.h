#pragma once

#include <string>

namespace service {

// A JPEG for a picture's name, which may ask for a size: "x@80w_80h_90q_1c_1e.jpg".
// Covers ("cover...") are abstract drawings, the same for the same name; "default"
// is a note on a clear ground, and so a PNG; all others carry their size as text.
std::string drawPicture(const std::string& name);

} // namespace service
