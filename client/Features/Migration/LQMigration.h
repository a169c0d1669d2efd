#pragma once

#include "Song/LQRemoteSong.h"

#include <functional>

// The music of an earlier generation of the client, which kept a database of its own in
// the music folder: what it played, and what it had downloaded. Once a user.
namespace LQMigration {

using Songs = QList<std::shared_ptr<LQRemoteSong>>;
using QueueImport =
    std::function<void(const Songs& songs, qsizetype index, std::function<void(qsizetype kept)> completion)>;

// Puts the songs into the play queue if that is empty, with the one at `index` as the current
// one, and tells how many it kept.
void importPlayQueue(const Songs& songs, qsizetype index,
                     const std::function<void(qsizetype kept)>& completion);

// At each launch, on the main thread. Downloads are taken over in the background. An
// import that the end of the application interrupts goes on at the next launch.
void migrate(const QueueImport& importQueue = importPlayQueue);

} // namespace LQMigration
