/*
 * Keeps pages enciphered on disk while the engine reads and writes them plain. Reading and writing
 * have separate keys, and where one is unset, the bytes of that direction pass unchanged.
 */
#include "CipherFile.h"

#include <algorithm>
#include <cstring>

// The engine writes whole pages, and reads whole pages and parts of the file
// header. Parts are widened to whole blocks.
int DatabaseFile::read(void* out, int size, sqlite3_int64 offset) {
    if (!keys_.read)
        return readDisk(out, size, offset);
    // The first 32 bytes of the file can only be deciphered together. A read of 16 bytes at 24
    // becomes one of 48 bytes at 0, and the copy out starts at byte 24.
    const sqlite3_int64 begin = offset < 32 ? 0 : offset & ~15;
    const sqlite3_int64 end = std::max<sqlite3_int64>((offset + size + 15) & ~15, begin + 32);
    const bool whole = begin == offset && end == offset + size;
    if (!whole)
        buffer_.resize(end - begin);
    const auto blocks = whole ? static_cast<uchar*>(out) : buffer_.data();

    const int code = readDisk(blocks, int(end - begin), begin);
    sqlite3_int64 available = end - begin;
    if (code == SQLITE_IOERR_SHORT_READ) {
        sqlite3_int64 fileSize = 0;
        if (const int failure = disk_->pMethods->xFileSize(disk_, &fileSize))
            return failure;
        // Counts only whole blocks that the file really holds; where it ends before the range,
        // this is 0.
        available = std::clamp<sqlite3_int64>(fileSize - begin, 0, available) & ~15;
    } else if (code != SQLITE_OK) {
        return code;
    }
    if (begin > 0 || available >= 32)
        keys_.read->decipher(begin == 0 ? 1 : 2, blocks, available);
    if (!whole)
        std::memcpy(out, blocks + (offset - begin), size);
    // What was widened may be short although the part asked for is there.
    return code == SQLITE_IOERR_SHORT_READ && begin + available >= offset + size ? SQLITE_OK : code;
}

int DatabaseFile::write(const void* data, int size, sqlite3_int64 offset) {
    if (!keys_.written)
        return writeDisk(data, size, offset);
    // The cipher works on blocks of 16 bytes, and page 1 is recognised by its header, so other
    // pieces are refused.
    if (offset % 16 || size % 16 || (offset == 0 && size < 512))
        return SQLITE_IOERR_WRITE;
    const auto bytes = static_cast<const uchar*>(data);
    buffer_.assign(bytes, bytes + size);
    // PageKey treats page 1 apart and the others alike, so 2 stands for any later page.
    keys_.written->encipher(offset == 0 ? 1 : 2, buffer_.data(), size);
    return writeDisk(buffer_.data(), size, offset);
}
