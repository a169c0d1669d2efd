#pragma once

#include "UVFSStore.h"

// Which entries of a module have to go when all of its stores together outgrow a
// limit.
namespace CleaningOrder {

enum Source { Files, LevelFiles, Values };

struct Entry {
    UVFSKey key;
    qint64 size = 0;
    qint64 time = 0; // of the last write or read, in milliseconds since 1970
    quint64 options = 0;
    Source source = Files;
};

// Every entry of the module: those with higher options first, then the newest.
std::vector<Entry> entriesOf(const QString& module);

// Walks the entries in order and chooses those that no longer fit beside what it
// kept before; a smaller one behind them may still fit. Never-cleaned entries
// and those used within the last `age` seconds are kept whatever the limit.
std::vector<Entry> entriesToClean(const std::vector<Entry>& entries, qint64 age, qint64 limitSize,
                                  qint64 now);

} // namespace CleaningOrder
