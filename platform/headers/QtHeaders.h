#pragma once

// Compiled once for every module that uses Qt. Sources still include what they
// name; this only makes it cheap.
#include <QtCore>
#include <QtWidgets>

#include <functional>
#include <memory>
#include <optional>
