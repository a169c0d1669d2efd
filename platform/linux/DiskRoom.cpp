#include "platform/DiskRoom.h"

#include <QFile>

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace platform {

void disk_room::create(const QString& path) {
    const int file = open(QFile::encodeName(path), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0)
        return;
    // Btrfs writes every change to a new place, unless an empty file is told otherwise. For mapped
    // files Linux 6.18 knows that, 6.12 doesn't yet.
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

} // namespace platform
