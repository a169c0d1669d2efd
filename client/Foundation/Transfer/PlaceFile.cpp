#include "Transfer.h"

#include "Base/Utils/CopyFile.h"

#include <QFile>

#include <cerrno>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

LQError failed(const QString& target, int code) {
    return {u"LQFileErrorDomain"_s, code, u"%1: %2"_s.arg(target, qt_error_string(code)), {}};
}

} // namespace

std::optional<LQError> placeFile(const QString& partPath, const QString& target) {
    const QByteArray from = QFile::encodeName(partPath);
    const QByteArray to = QFile::encodeName(target);
    // The bytes have to be on the disk before the name leads to them.
    if (const std::error_code error = flushToDisk(from.constData()))
        return failed(target, error.value());
    if (rename(from, to) == 0)
        return {};
    if (errno != EXDEV)
        return failed(target, errno);

    const QByteArray beside = to + ".part";
    int code = copyFile(from.constData(), beside.constData(), CopyEnd::OnDisk).value();
    if (!code && rename(beside, to) != 0)
        code = errno;
    unlink(code ? beside : from);
    return code ? std::optional(failed(target, code)) : std::nullopt;
}
