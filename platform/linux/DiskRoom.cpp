#include "platform/DiskRoom.h"

#include <QFile>
#include <QVersionNumber>

#include <fcntl.h>
#include <linux/fs.h>
#include <linux/magic.h>
#include <sys/ioctl.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace platform {

// Btrfs writes every change to a new place, unless an empty file is told otherwise. For mapped files
// Linux 6.18 knows that, 6.12 doesn't yet.
static bool canChangeInPlace() {
    static const bool can = QVersionNumber::fromString(QSysInfo::kernelVersion()) >= QVersionNumber(6, 18);
    return can;
}

void disk_room::create(const QString& path) {
    if (!canChangeInPlace())
        return;
    const int file = open(QFile::encodeName(path), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0)
        return;
    if (int flags = 0; ioctl(file, FS_IOC_GETFLAGS, &flags) == 0) {
        flags |= FS_NOCOW_FL;
        ioctl(file, FS_IOC_SETFLAGS, &flags);
    }
    close(file);
}

void disk_room::keep(const QString& path, qint64 size) {
    const int file = open(QFile::encodeName(path), O_WRONLY | O_CLOEXEC);
    if (file < 0)
        return;
    fallocate(file, FALLOC_FL_KEEP_SIZE, 0, size);
    close(file);
}

bool disk_room::mayRefuseChanges(const QString& folder) {
    constexpr quint64 little = 1 << 30; // what may be gone before the client ends
    struct statfs disk {};
    return !canChangeInPlace() && statfs(QFile::encodeName(folder), &disk) == 0 &&
           disk.f_type == BTRFS_SUPER_MAGIC && disk.f_bavail * quint64(disk.f_bsize) < little;
}

} // namespace platform
