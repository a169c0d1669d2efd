/*
 * Puts a layer over SQLite's default disk, before main, which counts writes and can fail them, cut
 * one in half or refuse them. Opening a file replaces its table of methods by a copy that leads
 * here first, then on to the disk's own functions. The switches are global, so they apply to all
 * databases of the process at once. A forked child gets its own copy of them, which is how a death
 * can be planned there without touching the parent.
 */
#include "FaultyDisk.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <csignal>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <map>
#include <mutex>
#include <vector>

namespace {

sqlite3_vfs* disk;
int (*writeToDisk)(sqlite3_file*, const void*, int, sqlite3_int64);
int (*mapOnDisk)(sqlite3_file*, int, int, int, void volatile**);

std::atomic<int> written;
// A number of a write, not a count of those left; -1 is never. With 40 written, fillUpAfter(3)
// stores 43: writes 40 to 42 succeed, and 43 is the first to fail.
std::atomic<int> fullAt = -1;
std::filesystem::path whatFillsIt;
std::atomic<int> deadAt = -1;
std::atomic<bool> readOnly = false;

bool isFull(int writes) {
    return fullAt >= 0 && writes >= fullAt && exists(whatFillsIt);
}

// A copy of each of the disk's tables of methods, with our own write. They are never destroyed:
// some databases are closed only while the program ends.
std::mutex mutex;
auto& replaced = *new std::map<const sqlite3_io_methods*, sqlite3_io_methods>;

int write(sqlite3_file* file, const void* data, int size, sqlite3_int64 offset) {
    const int number = written++;
    if (number == deadAt) {
        // Half of the data reaches the file, 2048 bytes of a page of 4096, as when a program dies
        // while writing. SIGKILL can't be caught, so nothing gets to clean up.
        writeToDisk(file, data, size / 2, offset);
        kill(getpid(), SIGKILL);
    }
    if (isFull(number))
        return SQLITE_FULL;
    return writeToDisk(file, data, size, offset);
}

int mapShared(sqlite3_file* file, int region, int size, int extend, void volatile** memory) {
    if (readOnly)
        return SQLITE_CANTOPEN;
    // Passing the limit itself leaves two questions: is a limit set, and is the filler there?
    // Shared memory therefore runs out as soon as fillUpAfter is called, before the remaining
    // writes are used up.
    if (!isFull(fullAt))
        return mapOnDisk(file, region, size, extend, memory);
    // As with blocks smaller than a memory page: the file has its size, and no room behind it.
    static void* const withoutRoom =
        mmap(nullptr, size_t(size), PROT_READ | PROT_WRITE, MAP_SHARED, memfd_create("full", 0), 0);
    *memory = withoutRoom;
    // Reports success although the file behind the memory is empty: touching it raises SIGBUS.
    return SQLITE_OK;
}

int open(sqlite3_vfs*, const char* path, sqlite3_file* file, int flags, int* outFlags) {
    // Asking for less lets the open succeed for reading instead of failing. Without the create
    // flag, a missing file stays missing.
    if (readOnly && flags & SQLITE_OPEN_READWRITE)
        flags = (flags & ~(SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE)) | SQLITE_OPEN_READONLY;
    const int code = disk->xOpen(disk, path, file, flags, outFlags);
    // Without methods there is no open file to wrap.
    if (code != SQLITE_OK || !file->pMethods)
        return code;
    const std::lock_guard lock(mutex);
    // Files of one kind share a table, so it is copied once. Entries of a map don't move when
    // others are added, which keeps the pointers in open files valid.
    const auto [entry, isNew] = replaced.try_emplace(file->pMethods, *file->pMethods);
    if (isNew) {
        writeToDisk = file->pMethods->xWrite;
        entry->second.xWrite = write;
        if (file->pMethods->xShmMap) {
            mapOnDisk = file->pMethods->xShmMap;
            entry->second.xShmMap = mapShared;
        }
        // Processes die here, never the machine.
        entry->second.xSync = [](sqlite3_file*, int) { return SQLITE_OK; };
    }
    file->pMethods = &entry->second;
    return code;
}

// Before main, so that every other layer finds this one as the default.
const int registered = [] {
    sqlite3_initialize();
    disk = sqlite3_vfs_find(nullptr);
    // Static, since SQLite keeps the pointer. The copy retains the disk's other functions; the 1
    // below makes it the default.
    static sqlite3_vfs layer = *disk;
    layer.zName = "faulty-disk";
    layer.xOpen = open;
    return sqlite3_vfs_register(&layer, 1);
}();

pid_t forkAlone() {
#ifdef __SANITIZE_ADDRESS__ // its allocator's lock, held by another thread, would stay closed in the child
    // Linux lists one folder here for each thread.
    EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator("/proc/self/task")), 1);
#endif
    return fork();
}

} // namespace

void FaultyDisk::fillUpAfter(int writes, const std::filesystem::path& filler) {
    whatFillsIt = filler;
    fullAt = written + writes;
}

void FaultyDisk::empty() {
    fullAt = -1;
}

void FaultyDisk::setReadOnly(bool isReadOnly) {
    readOnly = isReadOnly;
}

int FaultyDisk::writeCount() {
    return written;
}

bool FaultyDisk::runAndKill(int writes, const std::function<void()>& work) {
    const pid_t child = forkAlone();
    if (child == 0) {
        deadAt = written + writes;
        work();
        // Skips destructors and exit handlers, which belong to the parent. The code tells it
        // whether an expectation failed, as the child's results are lost otherwise.
        _exit(testing::Test::HasFailure());
    }
    int status = 0;
    waitpid(child, &status, 0);
    // Two endings are fine: the planned kill, or finished work without a failed expectation.
    EXPECT_TRUE(WIFSIGNALED(status) ? WTERMSIG(status) == SIGKILL : WEXITSTATUS(status) == 0);
    return WIFSIGNALED(status);
}

void FaultyDisk::runInProcesses(int count, const std::function<void(int)>& work) {
    std::vector<pid_t> children;
    for (int i = 0; i < count; ++i) {
        children.push_back(forkAlone());
        if (children.back() == 0) {
            work(i);
            _exit(testing::Test::HasFailure());
        }
    }
    // Waits only after the last fork, so that the processes run side by side. A status of 0 rules
    // out both a failure code and a death by signal.
    for (const pid_t child : children) {
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
}
