#include "LQLocalSongEncryptor.h"

#include "tonvale/KWMediaPlayerProxy.h"

#include <QFile>

#include <cstdio>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {

// Its file calls only; it never plays.
tonvale::KWMediaPlayerProxy& engine() {
    static tonvale::KWMediaPlayerProxy proxy;
    return proxy;
}

} // namespace

bool LQLocalSongEncryptor::isEncrypted(const QString& path) {
    return engine().IsEnCrypted(QFile::encodeName(path).toStdString());
}

bool LQLocalSongEncryptor::encryptFileWithPath(const QString& path) {
    static std::mutex mutex; // one at a time, and never two over one temporary file
    const std::lock_guard lock(mutex);
    if (!QFile::exists(path))
        return false;
    if (isEncrypted(path))
        return true;
    const std::string source = QFile::encodeName(path).toStdString(), target = source + "_encrypted";
    const bool done =
        engine().EnCryptoFile(source, target) == 0 && std::rename(target.c_str(), source.c_str()) == 0;
    if (!done)
        std::remove(target.c_str());
    return done;
}
