#include "CipherFile.h"

#include <QtEndian>

#include <bit>
#include <cstring>

namespace {

constexpr int logHeaderSize = 32;
constexpr int logChecksumOffset = 24;
constexpr int frameHeaderSize = 24; // page number, database size, two salts, checksum
constexpr int frameSaltsOffset = 8;
constexpr int frameChecksumOffset = 16;
constexpr int checksumSize = 8;

bool isPageSize(int size) {
    return size >= 512 && std::has_single_bit(unsigned(size));
}

// The log's first number says in which byte order its checksums read the data.
bool isBigEndian(const uchar* logHeader) {
    return logHeader[3] & 1;
}

} // namespace

LogFile::Checksum LogFile::storedChecksum(const uchar* bytes) {
    return {qFromBigEndian<quint32>(bytes), qFromBigEndian<quint32>(bytes + 4)};
}

void LogFile::storeChecksum(uchar* bytes, Checksum checksum) {
    qToBigEndian(checksum.first, bytes);
    qToBigEndian(checksum.second, bytes + 4);
}

void LogFile::extend(Checksum& checksum, const uchar* data, size_t size, bool bigEndian) {
    const auto word = [&](size_t at) {
        return bigEndian ? qFromBigEndian<quint32>(data + at) : qFromLittleEndian<quint32>(data + at);
    };
    for (size_t at = 0; at < size; at += 8) {
        checksum.first += word(at) + checksum.second;
        checksum.second += word(at + 4) + checksum.first;
    }
}

void LogFile::extendByFrame(Checksum& checksum, const uchar* frame, size_t size, bool bigEndian) {
    extend(checksum, frame, frameSaltsOffset, bigEndian);
    extend(checksum, frame + frameHeaderSize, size - frameHeaderSize, bigEndian);
}

int LogFile::read(void* out, int size, sqlite3_int64 offset) {
    heldOffset = repairedOffset = -1;
    if (keys.isPlain())
        return readDisk(out, size, offset);
    if (offset == 0 && size == logHeaderSize)
        return readLogHeader(out);
    if (isPageSize(size))
        return readPage(out, size, offset);
    if (isPageSize(size - frameHeaderSize))
        return readFrame(static_cast<uchar*>(out), size, offset);
    repairing = size == checksumSize;
    return readDisk(out, size, offset);
}

int LogFile::readLogHeader(void* out) {
    repairing = false;
    const int code = readDisk(out, logHeaderSize, 0);
    const auto header = static_cast<const uchar*>(out);
    recoveryOffset = code == SQLITE_OK ? logHeaderSize : -1;
    recoveryBigEndian = isBigEndian(header);
    cipherChain = plainChain = storedChecksum(header + logChecksumOffset);
    return code;
}

int LogFile::readPage(void* out, int size, sqlite3_int64 offset) {
    buffer.resize(frameHeaderSize + size);
    const int code = readDisk(buffer.data(), int(buffer.size()), offset - frameHeaderSize);
    if (code != SQLITE_OK)
        return code;
    std::memcpy(out, buffer.data() + frameHeaderSize, size);
    if (keys.read)
        keys.read->decipher(qFromBigEndian<quint32>(buffer.data()), static_cast<uchar*>(out), size);
    return SQLITE_OK;
}

int LogFile::readFrame(uchar* out, int size, sqlite3_int64 offset) {
    const int code = readDisk(out, size, offset);
    if (code != SQLITE_OK)
        return code;
    if (repairing) { // the new header follows; the page stays as it is
        buffer.assign(out, out + size);
        repairedOffset = offset;
        return SQLITE_OK;
    }
    const Checksum stored = storedChecksum(out + frameChecksumOffset);
    extendByFrame(cipherChain, out, size, recoveryBigEndian);
    const bool fits = offset == recoveryOffset && stored == cipherChain;
    recoveryOffset = fits ? offset + size : -1;

    const quint32 pageNumber = qFromBigEndian<quint32>(out);
    if (keys.read)
        keys.read->decipher(pageNumber, out + frameHeaderSize, size - frameHeaderSize);
    extendByFrame(plainChain, out, size, recoveryBigEndian);
    const Checksum expected = plainChain;
    storeChecksum(out + frameChecksumOffset, fits ? expected : Checksum{~expected.first, ~expected.second});
    return SQLITE_OK;
}

int LogFile::write(const void* data, int size, sqlite3_int64 offset) {
    if (keys.isPlain())
        return writeDisk(data, size, offset);
    if (isPageSize(size))
        return writePage(data, size, offset);
    const auto bytes = static_cast<const uchar*>(data);
    const qint64 repaired = std::exchange(repairedOffset, -1);
    heldOffset = -1;
    if (size != frameHeaderSize || offset == 0) {
        repairing = false;
        return writeDisk(data, size, offset);
    }
    if (repaired == offset) {
        std::memcpy(buffer.data(), bytes, frameHeaderSize);
        if (const int code = signFrame(offset))
            return code;
        return writeDisk(buffer.data(), frameHeaderSize, offset);
    }
    repairing = false;
    // Without salts the frame is not valid yet: the engine comes back to it.
    if (qFromUnaligned<quint64>(bytes + frameSaltsOffset) == 0)
        return writeDisk(data, size, offset);
    std::memcpy(heldHeader, data, frameHeaderSize);
    heldOffset = offset;
    return SQLITE_OK;
}

int LogFile::writePage(const void* data, int size, sqlite3_int64 offset) {
    repairing = false;
    repairedOffset = -1;
    const sqlite3_int64 frameOffset = offset - frameHeaderSize;
    const bool headerHeld = std::exchange(heldOffset, -1) == frameOffset;
    buffer.resize(frameHeaderSize + size);
    if (headerHeld)
        std::memcpy(buffer.data(), heldHeader, frameHeaderSize);
    else if (const int code = readDisk(buffer.data(), frameHeaderSize, frameOffset))
        return code;
    uchar* page = buffer.data() + frameHeaderSize;
    std::memcpy(page, data, size);
    if (keys.written)
        keys.written->encipher(qFromBigEndian<quint32>(buffer.data()), page, size);
    if (!headerHeld)
        return writeDisk(page, size, offset);
    if (const int code = signFrame(frameOffset))
        return code;
    return writeDisk(buffer.data(), int(buffer.size()), frameOffset);
}

int LogFile::signFrame(sqlite3_int64 offset) {
    uchar logHeader[logHeaderSize];
    if (const int code = readDisk(logHeader, logHeaderSize, 0))
        return code;
    Checksum chain = storedChecksum(logHeader + logChecksumOffset);
    if (offset != logHeaderSize) {
        uchar previous[checksumSize];
        const sqlite3_int64 previousFrame = offset - sqlite3_int64(buffer.size());
        if (const int code = readDisk(previous, checksumSize, previousFrame + frameChecksumOffset))
            return code;
        chain = storedChecksum(previous);
    }
    extendByFrame(chain, buffer.data(), buffer.size(), isBigEndian(logHeader));
    storeChecksum(buffer.data() + frameChecksumOffset, chain);
    return SQLITE_OK;
}
