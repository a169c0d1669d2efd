#pragma once

#include "Base/Core/LQError.h"

#include <QByteArray>
#include <QMap>

#include <optional>

class PlinthStore;

// An answer from the installed packages. Without data the address is the network's.
struct PlinthResponse {
    std::optional<QByteArray> data;
    QMap<QString, QString> header; // once an app is known, also without data
    std::optional<LQError> error;  // why the app doesn't serve the address
};

namespace PlinthResourceReader {

// Whether there is a file for the address. Doesn't read it. `md5`: as its package's list
// has it; empty when the list is bad, null when it doesn't name the file.
bool isResourceInstalled(PlinthStore& store, const QString& url, QString* md5 = nullptr);

// Reads and checks the file, or the files of a combined address, and remembers
// the visit. A damaged file isn't served, and its app is installed again. Blocks.
PlinthResponse resourceContentForURL(PlinthStore& store, const QString& url);

// By the content's first bytes; empty: unknown.
QString getMimeTypeFromData(const QByteArray& data);

} // namespace PlinthResourceReader
