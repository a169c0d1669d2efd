#include "CipherVfs.h"

#include "CipherFile.h"

#include "platform/DiskRoom.h"
#include "platform/Paths.h"

#include <QFile>

#include <sys/mman.h>

#include <cerrno>
#include <mutex>
#include <utility>

namespace {

// What the engine allocates for a file: this, then the default layer's own.
struct Handle {
    sqlite3_file engine;
    CipherFile* file;
    const char* path; // the engine's, as long as the file is open

    sqlite3_file* disk() { return reinterpret_cast<sqlite3_file*>(this + 1); }
};

Handle* handleOf(sqlite3_file* file) {
    return reinterpret_cast<Handle*>(file);
}

// Most calls go to the same function of the file on disk.
template <auto Method>
struct Forward;
template <class... Arguments, int (*sqlite3_io_methods::*Method)(sqlite3_file*, Arguments...)>
struct Forward<Method> {
    static int call(sqlite3_file* file, Arguments... arguments) {
        sqlite3_file* disk = handleOf(file)->disk();
        return (disk->pMethods->*Method)(disk, arguments...);
    }
};

int closeFile(sqlite3_file* file) {
    delete std::exchange(handleOf(file)->file, nullptr);
    return Forward<&sqlite3_io_methods::xClose>::call(file);
}

int readFile(sqlite3_file* file, void* out, int size, sqlite3_int64 offset) {
    return handleOf(file)->file->read(out, size, offset);
}

int writeFile(sqlite3_file* file, const void* data, int size, sqlite3_int64 offset) {
    return handleOf(file)->file->write(data, size, offset);
}

// Pages have to arrive one by one, each exactly once: the engine mustn't leave
// the journal out, nor pad a commit with copies of its last frame.
int deviceCharacteristics(sqlite3_file* file) {
    constexpr int atomicWrites = SQLITE_IOCAP_ATOMIC | SQLITE_IOCAP_ATOMIC512 | SQLITE_IOCAP_ATOMIC1K |
                                 SQLITE_IOCAP_ATOMIC2K | SQLITE_IOCAP_ATOMIC4K | SQLITE_IOCAP_ATOMIC8K |
                                 SQLITE_IOCAP_ATOMIC16K | SQLITE_IOCAP_ATOMIC32K | SQLITE_IOCAP_ATOMIC64K |
                                 SQLITE_IOCAP_BATCH_ATOMIC;
    const int disk = Forward<&sqlite3_io_methods::xDeviceCharacteristics>::call(file);
    return (disk & ~atomicWrites) | SQLITE_IOCAP_POWERSAFE_OVERWRITE;
}

// Where a change of this memory finds no room on the disk, the process ends. The engine has one byte
// written for each memory page. Where a disk's blocks are smaller, the others get theirs here.
int mapShared(sqlite3_file* file, int region, int size, int extend, void volatile** memory) {
    // One at a time: closing the new file would take the locks that another connection has on it.
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    if (region == 0)
        platform::disk_room::create(QFile::decodeName(handleOf(file)->path) + "-shm");
    const int code = Forward<&sqlite3_io_methods::xShmMap>::call(file, region, size, extend, memory);
#ifdef MADV_POPULATE_WRITE
    if (code == SQLITE_OK && *memory &&
        madvise(const_cast<void*>(*memory), size_t(size), MADV_POPULATE_WRITE) != 0 && errno == EFAULT) {
        *memory = nullptr;
        return SQLITE_IOERR_SHMSIZE;
    }
#endif
    return code;
}

void shmBarrier(sqlite3_file* file) {
    sqlite3_file* disk = handleOf(file)->disk();
    disk->pMethods->xShmBarrier(disk);
}

// Version 2: shared memory for the write-ahead log, but no memory mapping of the
// database, which would show the engine ciphertext.
const sqlite3_io_methods methods = {
    .iVersion = 2,
    .xClose = closeFile,
    .xRead = readFile,
    .xWrite = writeFile,
    .xTruncate = Forward<&sqlite3_io_methods::xTruncate>::call,
    .xSync = Forward<&sqlite3_io_methods::xSync>::call,
    .xFileSize = Forward<&sqlite3_io_methods::xFileSize>::call,
    .xLock = Forward<&sqlite3_io_methods::xLock>::call,
    .xUnlock = Forward<&sqlite3_io_methods::xUnlock>::call,
    .xCheckReservedLock = Forward<&sqlite3_io_methods::xCheckReservedLock>::call,
    .xFileControl = Forward<&sqlite3_io_methods::xFileControl>::call,
    .xSectorSize = Forward<&sqlite3_io_methods::xSectorSize>::call,
    .xDeviceCharacteristics = deviceCharacteristics,
    .xShmMap = mapShared,
    .xShmLock = Forward<&sqlite3_io_methods::xShmLock>::call,
    .xShmBarrier = shmBarrier,
    .xShmUnmap = Forward<&sqlite3_io_methods::xShmUnmap>::call,
    .xFetch = nullptr,
    .xUnfetch = nullptr,
};

CipherFile* createFile(const char* path, int flags, sqlite3_file* disk) {
    if (flags & SQLITE_OPEN_MAIN_DB)
        return new DatabaseFile(disk);
    if (flags & (SQLITE_OPEN_MAIN_JOURNAL | SQLITE_OPEN_WAL)) {
        const PageCodec& keys = *handleOf(sqlite3_database_file_object(path))->file->codec();
        if (flags & SQLITE_OPEN_WAL)
            return new LogFile(disk, keys);
        return new JournalFile(disk, keys);
    }
    return new CipherFile(disk);
}

// The engine's "unix-excl" maps no file, whose change a full disk could refuse. But a client that hangs
// then keeps its data from the one that is started next.
sqlite3_vfs* defaultLayer() {
    static sqlite3_vfs* const layer = sqlite3_vfs_find(
        platform::disk_room::mayRefuseChanges(platform::paths::clientApplicationSupport()) ? "unix-excl"
                                                                                           : nullptr);
    return layer;
}

int openFile(sqlite3_vfs*, const char* path, sqlite3_file* file, int flags, int* outFlags) {
    Handle* handle = handleOf(file);
    handle->engine.pMethods = nullptr;
    const int code = defaultLayer()->xOpen(defaultLayer(), path, handle->disk(), flags, outFlags);
    if (code != SQLITE_OK) {
        if (handle->disk()->pMethods)
            handle->disk()->pMethods->xClose(handle->disk());
        return code;
    }
    handle->file = createFile(path, flags, handle->disk());
    handle->path = path;
    handle->engine.pMethods = &methods;
    return SQLITE_OK;
}

} // namespace

const char* CipherVfs::name() {
    // Everything but opening is the default layer's, which finds its own data in the copy.
    static sqlite3_vfs layer = [] {
        sqlite3_initialize();
        sqlite3_vfs copy = *defaultLayer();
        copy.pNext = nullptr;
        copy.zName = "pelora-cipher";
        copy.szOsFile += sizeof(Handle);
        copy.xOpen = openFile;
        return copy;
    }();
    static const int registered = sqlite3_vfs_register(&layer, 0);
    Q_UNUSED(registered)
    return layer.zName;
}

PageCodec* CipherVfs::codec(sqlite3* connection) {
    sqlite3_file* file = nullptr;
    sqlite3_file_control(connection, "main", SQLITE_FCNTL_FILE_POINTER, &file);
    return file && file->pMethods == &methods ? handleOf(file)->file->codec() : nullptr;
}
