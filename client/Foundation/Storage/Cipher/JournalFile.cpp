/*
 * Keeps the pages of the rollback journal enciphered and shifts the checksum behind each, so that
 * the disk holds one that fits the ciphertext while the engine sees its own. Each call is judged
 * by its size and by the offsets that the call before it left behind: a number announces a page, a
 * page announces a checksum. The three calls of a record therefore have to come in this order.
 */
#include "CipherFile.h"

#include <QtEndian>

#include <bit>
#include <cstring>

namespace {

// The engine's checksum samples every 200th byte, counted from the page's end.
quint32 sampledSum(const uchar* page, int size) {
    // For 1024 bytes this adds the bytes at 824, 624, 424, 224 and 24. The start value that the
    // engine adds is left out, since it cancels in a difference.
    quint32 sum = 0;
    for (int i = size - 200; i > 0; i -= 200)
        sum += page[i];
    return sum;
}

} // namespace

bool JournalFile::isPage(int size, sqlite3_int64 offset) const {
    // In place of a page number this one announces a super-journal's name.
    const quint32 nameFollows = 0x40000000 / size + 1;
    // With pages of 4096 bytes that number is 262145, the page of the engine's lock bytes, which
    // is never journaled.
    return size >= 512 && std::has_single_bit(unsigned(size)) && offset == pageOffset_ &&
           pageNumber_ != nameFollows;
}

void JournalFile::passNumber(quint32 number, sqlite3_int64 offset) {
    pageNumber_ = number;
    pageOffset_ = offset + 4;
    checksumOffset_ = -1;
}

// With 1024-byte pages, a record at 512 has its page at 516 and its checksum at 1540.
void JournalFile::passPage(const uchar* cipher, const uchar* plain, int size, sqlite3_int64 offset) {
    checksumDifference_ = sampledSum(cipher, size) - sampledSum(plain, size);
    checksumOffset_ = offset + size;
    pageOffset_ = -1;
}

int JournalFile::read(void* out, int size, sqlite3_int64 offset) {
    const int code = readDisk(out, size, offset);
    if (code != SQLITE_OK || !keys_.journal)
        return code;
    const auto bytes = static_cast<uchar*>(out);
    // Has to be tested before the plain four-byte case, or the checksum would be taken for the
    // next page number.
    if (size == 4 && offset == checksumOffset_) {
        qToBigEndian(qFromBigEndian<quint32>(bytes) - checksumDifference_, bytes);
        checksumOffset_ = -1;
    } else if (size == 4) {
        passNumber(qFromBigEndian<quint32>(bytes), offset);
    } else if (isPage(size, offset)) {
        // Deciphering works in place, but the difference needs both forms, so the ciphertext is
        // kept.
        buffer_.assign(bytes, bytes + size);
        keys_.journal->decipher(pageNumber_, bytes, size);
        passPage(buffer_.data(), bytes, size, offset);
    } else {
        pageOffset_ = checksumOffset_ = -1;
    }
    return code;
}

int JournalFile::write(const void* data, int size, sqlite3_int64 offset) {
    if (!keys_.journal)
        return writeDisk(data, size, offset);
    const auto bytes = static_cast<const uchar*>(data);
    if (size == 4 && offset == checksumOffset_) {
        const quint32 checksum = qToBigEndian(qFromBigEndian<quint32>(bytes) + checksumDifference_);
        checksumOffset_ = -1;
        return writeDisk(&checksum, size, offset);
    }
    if (size == 4) {
        passNumber(qFromBigEndian<quint32>(bytes), offset);
    } else if (isPage(size, offset)) {
        buffer_.assign(bytes, bytes + size);
        keys_.journal->encipher(pageNumber_, buffer_.data(), size);
        passPage(buffer_.data(), bytes, size, offset);
        return writeDisk(buffer_.data(), size, offset);
    } else {
        pageOffset_ = checksumOffset_ = -1;
    }
    return writeDisk(data, size, offset);
}
