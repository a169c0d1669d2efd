#pragma once

#include <QString>
#include <QVariant>

class UVFSObjectCache;

// The settings: one value by key, never trimmed. A new value counts at once and is on
// disk a moment later, at the latest when the program ends. Every change is announced by a
// notification named "LQConfigService." and the key, without sender or contents,
// always on the main thread: before setConfig() returns when that is the calling
// thread, on a later turn of the event loop otherwise.
namespace LQConfigService {

QVariant configForKey(const QString& key); // invalid when there is none
void setConfig(const QVariant& object, const QString& key, bool shouldNotify = true);

QString notificationName(const QString& key);

// Where the settings are kept, once all that were set are there: waits for the disk.
UVFSObjectCache& storage();

} // namespace LQConfigService
