#include "platform/ThreadMemory.h"

#include <malloc.h>

void platform::shareMemoryAmongThreads() {
#ifdef M_ARENA_MAX // not every C library has heaps to share
    mallopt(M_ARENA_MAX, 4);
#endif
}
