#pragma once

#include <QByteArray>
#include <QUrl>

// The script with whatever it imports named in full. For an engine that gets it
// by another address than `url`: relative names would lead there, and a module
// that is known by two addresses exists twice.
QByteArray withFullImports(const QByteArray& script, const QUrl& url);
