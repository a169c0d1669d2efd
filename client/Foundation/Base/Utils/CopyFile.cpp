/*
 * Copies a regular file by removing the target's name and filling a new file in pieces of up to
 * 256 KiB. The helpers pass plain error numbers upwards, and the first one met is what copyFile()
 * reports, after both descriptors are closed. flushToDisk() opens an existing path afresh and
 * flushes that, so it also serves for a folder.
 */
#include "CopyFile.h"

#include <vector>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Both answer an error number, 0 for none.

int writeAll(int file, const char* data, size_t size) {
    while (size > 0) {
        // One write() may take less than it was given: of 100 bytes it may take 60, and the next
        // round offers the other 40.
        const ssize_t written = write(file, data, size);
        if (written < 0 && errno != EINTR)
            return errno;
        if (written > 0) {
            data += written;
            size -= size_t(written);
        }
    }
    return 0;
}

int copyContent(int from, int to, off_t size) {
    std::vector<char> piece(256 << 10);
    off_t copied = 0;
    for (;;) {
        const ssize_t got = read(from, piece.data(), piece.size());
        if (got < 0 && errno == EINTR)
            continue;
        if (got < 0)
            return errno;
        // A source that ends before the size stat() gave is an error. One that grew meanwhile
        // isn't: with 10 bytes expected and 12 read, all 12 are copied.
        if (got == 0)
            return copied < size ? EIO : 0;
        if (const int code = writeAll(to, piece.data(), size_t(got)))
            return code;
        copied += got;
    }
}

std::error_code toError(int code) {
    return {code, std::generic_category()};
}

} // namespace

std::error_code copyFile(const std::filesystem::path& source, const std::filesystem::path& target,
                         CopyEnd end) {
    struct stat status {};
    if (stat(source.c_str(), &status) != 0)
        return toError(errno);
    // The type is checked before opening, since open() on a named pipe would wait for a writer.
    const int from = S_ISREG(status.st_mode) ? open(source.c_str(), O_RDONLY | O_CLOEXEC) : -1;
    if (from < 0)
        return toError(S_ISREG(status.st_mode) ? errno : EINVAL);
    // A missing target is no error. The source is open by now, so its content stays readable even
    // if both paths name the same file.
    int code = unlink(target.c_str()) == 0 || errno == ENOENT ? 0 : errno;
    if (!code) {
        // With O_EXCL this fails if something has taken the name since the unlink, so no other
        // file is written into.
        const int to = open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, status.st_mode & 0777);
        code = to < 0 ? errno : copyContent(from, to, status.st_size);
        if (!code && end == CopyEnd::OnDisk && fsync(to) != 0)
            code = errno;
#ifdef SYNC_FILE_RANGE_WRITE
        // Waits for nothing, but from now on the disk's journal takes the content before the name.
        // Else a power cut in the next half minute leaves the name with an empty file.
        if (!code && end == CopyEnd::Written)
            sync_file_range(to, 0, 0, SYNC_FILE_RANGE_WRITE);
#endif
        if (to >= 0 && close(to) != 0 && !code) // some disks tell only now
            code = errno;
    }
    close(from);
    return toError(code);
}

std::error_code flushToDisk(const std::filesystem::path& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return toError(errno);
    // The error number is taken before close(), which may change it.
    const int code = fsync(file) == 0 ? 0 : errno;
    close(file);
    return toError(code);
}
