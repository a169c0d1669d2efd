/*
 * Enciphers and deciphers pages in place, in blocks of 16 bytes. Page 1 is laid out differently:
 * bytes 16 to 23 stay readable, and their ciphertext takes the place of the second half of the
 * magic, which is constant and can be restored. On reading, comparing the two shows whether the
 * key fits. If it doesn't, the first byte is inverted, so the engine finds no database.
 */
#include "PageCipher.h"

#include <QtEndian>

#include <bit>
#include <cstring>

namespace {

constexpr int keySize = 16;
constexpr char keyPadding = 0x5C;
constexpr char magic[16] = {'S', 'Q', 'L', 'i', 't', 'e', ' ', 'f', 'o', 'r', 'm', 'a', 't', ' ', '3', '\0'};

constexpr size_t readable = 16; // where the readable bytes of page 1 stand
constexpr size_t readableSize = 8;

// Without a second input nothing is chained: each block stands alone, which is why parts of a page
// can be deciphered. The size must be a multiple of 16.
void transform(const CryptoPP::BlockTransformation& cipher, uchar* data, size_t size) {
    cipher.AdvancedProcessBlocks(data, nullptr, data, size, CryptoPP::BlockTransformation::BT_AllowParallel);
}

bool hasMagic(const uchar* page) {
    return std::memcmp(page, magic, sizeof magic) == 0;
}

// Page size and the three fixed fractions of the file header.
bool hasPlausibleHeader(const uchar* page) {
    // The two bytes are big-endian, except that 1 stands for 65536: 10 00 gives 4096, and 00 01
    // gives 1 << 16.
    const quint32 pageSize = page[16] << 8 | page[17] << 16;
    return pageSize >= 512 && pageSize <= 65536 && std::has_single_bit(pageSize) && page[21] == 64 &&
           page[22] == 32 && page[23] == 32;
}

// Marks a first page that doesn't belong to the key; applied twice it is gone.
void toggleRefused(uchar* page) {
    page[0] = ~page[0];
}

} // namespace

// The key is exactly 16 bytes: a longer password is cut, and one of three bytes gets 13 bytes of
// padding.
PageKey::PageKey(const QByteArray& password)
    : material_(password.left(keySize).leftJustified(keySize, keyPadding)) {
    const auto key = reinterpret_cast<const uchar*>(material_.constData());
    encryption_.SetKey(key, keySize);
    decryption_.SetKey(key, keySize);
}

void PageKey::encipher(quint32 pageNumber, uchar* page, size_t size) const {
    if (pageNumber != 1) {
        transform(encryption_, page, size);
        return;
    }
    // Taken for a page that decipher refused. Inverting the byte again gives back what was on
    // disk.
    if (!hasMagic(page)) {
        toggleRefused(page);
        return;
    }
    uchar plain[readableSize];
    std::memcpy(plain, page + readable, readableSize);
    transform(encryption_, page, size);
    // Must come before the plain bytes return, which overwrite this half of the ciphertext.
    std::memcpy(page + readable - readableSize, page + readable, readableSize);
    std::memcpy(page + readable, plain, readableSize);
}

void PageKey::decipher(quint32 pageNumber, uchar* page, size_t size) const {
    if (pageNumber != 1) {
        transform(decryption_, page, size);
        return;
    }
    // Puts the second block together again from bytes 8 to 15 and 24 to 31.
    uchar block[16];
    std::memcpy(block, page + readable - readableSize, readableSize);
    std::memcpy(block + readableSize, page + readable + readableSize, readableSize);
    transform(decryption_, block, sizeof block);
    if (!hasPlausibleHeader(page) || std::memcmp(block, page + readable, readableSize) != 0) {
        toggleRefused(page);
        return;
    }
    std::memcpy(page, magic, sizeof magic);
    std::memcpy(page + readable, block, sizeof block);
    // The size must be at least 32, or the unsigned difference would wrap; DatabaseFile::read sees
    // to that for short files.
    transform(decryption_, page + 32, size - 32);
}
