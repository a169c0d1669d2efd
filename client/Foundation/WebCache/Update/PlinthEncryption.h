#pragma once

#include "Base/Core/LQError.h"

#include <QByteArray>

#include <variant>

struct PlinthAppConfig;

namespace PlinthEncryption {

// The archive that lies in a picture's end chunk, or what is wrong with the picture.
std::variant<QByteArray, LQError> decryptTypeA(const QByteArray& picture, const PlinthAppConfig& app);

} // namespace PlinthEncryption
