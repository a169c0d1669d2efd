/*
 * Translates between the engine's plain frames and enciphered ones whose checksums fit the
 * ciphertext. On writing, a frame header is held back until its page arrives; the two are then
 * signed from the frame before and written together. On recovery, whole frames are read in order
 * while two chains run along, one to check the disk and one to satisfy the engine. Calls are told
 * apart by size and offset, and the state kept between them relies on the engine's order of calls.
 */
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

// Takes eight bytes a step, so the size must be a multiple of eight; the sums wrap on overflow.
// From 0 and 0, the words 1 and 2 give 1 and 3, and two zero words after them give 4 and 7.
void LogFile::extend(Checksum& checksum, const uchar* data, size_t size, bool bigEndian) {
    const auto word = [&](size_t at) {
        return bigEndian ? qFromBigEndian<quint32>(data + at) : qFromLittleEndian<quint32>(data + at);
    };
    for (size_t at = 0; at < size; at += 8) {
        checksum.first += word(at) + checksum.second;
        checksum.second += word(at + 4) + checksum.first;
    }
}

// Covers page number, database size and page. The salts and the checksum itself are left out.
void LogFile::extendByFrame(Checksum& checksum, const uchar* frame, size_t size, bool bigEndian) {
    extend(checksum, frame, frameSaltsOffset, bigEndian);
    extend(checksum, frame + frameHeaderSize, size - frameHeaderSize, bigEndian);
}

int LogFile::read(void* out, int size, sqlite3_int64 offset) {
    // A read ends both waits: a held header must be followed directly by its page, and a frame
    // under repair directly by its new header.
    heldOffset_ = repairedOffset_ = -1;
    if (keys_.isPlain())
        return readDisk(out, size, offset);
    if (offset == 0 && size == logHeaderSize)
        return readLogHeader(out);
    // A page of 4096 bytes and a frame of 4120 can't be confused, since only the first is a power
    // of two.
    if (isPageSize(size))
        return readPage(out, size, offset);
    if (isPageSize(size - frameHeaderSize))
        return readFrame(static_cast<uchar*>(out), size, offset);
    repairing_ = size == checksumSize;
    return readDisk(out, size, offset);
}

int LogFile::readLogHeader(void* out) {
    repairing_ = false;
    const int code = readDisk(out, logHeaderSize, 0);
    const auto header = static_cast<const uchar*>(out);
    // The log header isn't enciphered, so both chains start from its checksum. After a failed
    // read, -1 lets no frame fit.
    recoveryOffset_ = code == SQLITE_OK ? logHeaderSize : -1;
    recoveryBigEndian_ = isBigEndian(header);
    cipherChain_ = plainChain_ = storedChecksum(header + logChecksumOffset);
    return code;
}

int LogFile::readPage(void* out, int size, sqlite3_int64 offset) {
    // The frame header is read along with the page because it holds the page number that decipher
    // needs.
    buffer_.resize(frameHeaderSize + size);
    const int code = readDisk(buffer_.data(), int(buffer_.size()), offset - frameHeaderSize);
    if (code != SQLITE_OK)
        return code;
    std::memcpy(out, buffer_.data() + frameHeaderSize, size);
    if (keys_.read)
        keys_.read->decipher(qFromBigEndian<quint32>(buffer_.data()), static_cast<uchar*>(out), size);
    return SQLITE_OK;
}

int LogFile::readFrame(uchar* out, int size, sqlite3_int64 offset) {
    const int code = readDisk(out, size, offset);
    if (code != SQLITE_OK)
        return code;
    if (repairing_) { // the new header follows; the page stays as it is
        // The engine gets ciphertext here, and the checksum it computes from that doesn't matter:
        // signFrame replaces it, using this copy of the frame.
        buffer_.assign(out, out + size);
        repairedOffset_ = offset;
        return SQLITE_OK;
    }
    const Checksum stored = storedChecksum(out + frameChecksumOffset);
    // Must run before the page is deciphered in place, as this chain covers the ciphertext.
    extendByFrame(cipherChain_, out, size, recoveryBigEndian_);
    const bool fits = offset == recoveryOffset_ && stored == cipherChain_;
    // With 4096-byte pages the frames are expected at 32, 4152, 8272 and so on. After one misfit
    // no further frame fits until the log header is read again.
    recoveryOffset_ = fits ? offset + size : -1;

    const quint32 pageNumber = qFromBigEndian<quint32>(out);
    if (keys_.read)
        keys_.read->decipher(pageNumber, out + frameHeaderSize, size - frameHeaderSize);
    extendByFrame(plainChain_, out, size, recoveryBigEndian_);
    const Checksum expected = plainChain_;
    // The engine checks against plain pages, so a good frame gets the plain checksum. For a bad
    // one both halves are inverted, which makes the engine's own comparison fail and ends recovery
    // there.
    storeChecksum(out + frameChecksumOffset, fits ? expected : Checksum{~expected.first, ~expected.second});
    return SQLITE_OK;
}

int LogFile::write(const void* data, int size, sqlite3_int64 offset) {
    if (keys_.isPlain())
        return writeDisk(data, size, offset);
    if (isPageSize(size))
        return writePage(data, size, offset);
    const auto bytes = static_cast<const uchar*>(data);
    // A repair holds for the very next write only.
    const qint64 repaired = std::exchange(repairedOffset_, -1);
    heldOffset_ = -1;
    // A write at offset 0 can't be a frame header, since the log header takes the first 32 bytes.
    if (size != frameHeaderSize || offset == 0) {
        repairing_ = false;
        return writeDisk(data, size, offset);
    }
    if (repaired == offset) {
        // The buffer still holds the enciphered frame from readFrame. Only its header changes, so
        // only that goes back to disk.
        std::memcpy(buffer_.data(), bytes, frameHeaderSize);
        if (const int code = signFrame(offset))
            return code;
        return writeDisk(buffer_.data(), frameHeaderSize, offset);
    }
    repairing_ = false;
    // Without salts the frame is not valid yet: the engine comes back to it.
    if (qFromUnaligned<quint64>(bytes + frameSaltsOffset) == 0)
        return writeDisk(data, size, offset);
    // Reported as written although nothing is on disk yet: the checksum depends on the enciphered
    // page, which comes with the next call.
    std::memcpy(heldHeader_, data, frameHeaderSize);
    heldOffset_ = offset;
    return SQLITE_OK;
}

int LogFile::writePage(const void* data, int size, sqlite3_int64 offset) {
    repairing_ = false;
    repairedOffset_ = -1;
    const sqlite3_int64 frameOffset = offset - frameHeaderSize;
    const bool headerHeld = std::exchange(heldOffset_, -1) == frameOffset;
    buffer_.resize(frameHeaderSize + size);
    if (headerHeld)
        std::memcpy(buffer_.data(), heldHeader_, frameHeaderSize);
    else if (const int code = readDisk(buffer_.data(), frameHeaderSize, frameOffset))
        return code;
    uchar* page = buffer_.data() + frameHeaderSize;
    std::memcpy(page, data, size);
    if (keys_.written)
        keys_.written->encipher(qFromBigEndian<quint32>(buffer_.data()), page, size);
    // Here the frame's header was on disk already, so the page alone is replaced. The stored
    // checksum no longer fits until the engine's repair reaches this frame.
    if (!headerHeld)
        return writeDisk(page, size, offset);
    if (const int code = signFrame(frameOffset))
        return code;
    return writeDisk(buffer_.data(), int(buffer_.size()), frameOffset);
}

// Expects the whole enciphered frame in the buffer, whose size also gives the distance to the
// frame before, and that frame must be on disk already. With 4096-byte pages, the frame at 4152
// continues from the checksum at 48, while the first one, at 32, continues from the log header.
int LogFile::signFrame(sqlite3_int64 offset) {
    uchar logHeader[logHeaderSize];
    if (const int code = readDisk(logHeader, logHeaderSize, 0))
        return code;
    Checksum chain = storedChecksum(logHeader + logChecksumOffset);
    if (offset != logHeaderSize) {
        uchar previous[checksumSize];
        const sqlite3_int64 previousFrame = offset - sqlite3_int64(buffer_.size());
        if (const int code = readDisk(previous, checksumSize, previousFrame + frameChecksumOffset))
            return code;
        chain = storedChecksum(previous);
    }
    extendByFrame(chain, buffer_.data(), buffer_.size(), isBigEndian(logHeader));
    storeChecksum(buffer_.data() + frameChecksumOffset, chain);
    return SQLITE_OK;
}
