#pragma once

#include <QString>

// Removes old files below a folder: hidden ones stay and aren't counted. In one
// level, each of the folder's own entries goes as a whole, subfolders included;
// otherwise every file below it by itself, and the subfolders stay.
namespace DirectoryTrim {

enum Depth { AllLevels, OneLevel };

void toAge(const QString& folder, qint64 seconds, Depth depth);
// Oldest first, until less than the limit is left.
void toBytes(const QString& folder, qint64 limit, Depth depth);
quint64 size(const QString& folder);

} // namespace DirectoryTrim
