#pragma once

namespace platform {

// Before the first thread. The system gives each thread a heap of its own, up to
// eight a processor core, and what is free in one is of no use to the others. With a
// few shared ones an hour's use takes 45 MiB less.
void shareMemoryAmongThreads();

// Gives free memory back to the system, which the heaps otherwise keep: after work that
// took much of it. Off the main thread.
void releaseFreeMemory();

} // namespace platform
