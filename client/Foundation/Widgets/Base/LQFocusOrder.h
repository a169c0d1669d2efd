#pragma once

#include <functional>

class QWidget;

// Gives the keyboard to the next view in the window's order, or the one before,
// that Tab reaches and that `takesPart` lets in. Without one it stays.
void LQMoveFocus(QWidget* from, bool next, const std::function<bool(const QWidget*)>& takesPart);
