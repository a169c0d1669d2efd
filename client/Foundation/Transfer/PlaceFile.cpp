#include "Transfer.h"

#include "Base/Utils/CopyFile.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

LQError failed(const QString& target, int code) {
    return {u"LQFileErrorDomain"_s, code, u"%1: %2"_s.arg(target, qt_error_string(code)), {}};
}

// The bytes have to be on the disk before the name leads to them.
int flush(const char* path) {
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return errno;
    const int code = fsync(file) == 0 ? 0 : errno;
    close(file);
    return code;
}

} // namespace

std::optional<LQError> placeFile(const QString& partPath, const QString& target) {
    const QByteArray from = QFile::encodeName(partPath);
    const QByteArray to = QFile::encodeName(target);
    if (const int code = flush(from))
        return failed(target, code);
    if (rename(from, to) == 0)
        return {};
    if (errno != EXDEV)
        return failed(target, errno);

    const QByteArray beside = to + ".part";
    const std::error_code error = copyFile(from.constData(), beside.constData());
    int code = error ? error.value() : flush(beside);
    if (!code && rename(beside, to) != 0)
        code = errno;
    unlink(code ? beside : from);
    return code ? std::optional(failed(target, code)) : std::nullopt;
}
