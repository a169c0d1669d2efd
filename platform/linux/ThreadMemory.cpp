#include "platform/ThreadMemory.h"

#include <malloc.h>

void platform::shareMemoryAmongThreads() {
#ifdef M_ARENA_MAX // not every C library has heaps to share
    mallopt(M_ARENA_MAX, 4);
#endif
}

void platform::releaseFreeMemory() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}
