#pragma once

#include <QString>

// Checks for the custom rules of forms.
namespace LQFormUtils {

[[nodiscard]] bool isEmail(const QString& text);
// Eleven digits.
[[nodiscard]] bool isMobileNumber(const QString& text);
// Digits only, at least one.
[[nodiscard]] bool isNumber(const QString& text);

} // namespace LQFormUtils
