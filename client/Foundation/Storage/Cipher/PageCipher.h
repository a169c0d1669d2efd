#pragma once

#include <cryptopp/aes.h>

#include <QByteArray>

#include <memory>

// How a page looks on disk in a database with a key: AES-128 over each block of
// 16 bytes, from the page's first byte to its last, without any chaining.
//
// Page 1 keeps bytes 16 to 23 readable, since the engine takes the page size
// from there before it knows the key. Their ciphertext stands in bytes 8 to 15,
// which hold the same text in every database and need no storing.
class PageKey {
public:
    // Only the first 16 bytes count; a shorter password is padded.
    explicit PageKey(const QByteArray& password);

    void encipher(quint32 pageNumber, uchar* page, size_t size) const;
    // `size` may end before the page does, at a multiple of 16 from 32 on.
    //
    // A first page that was written under another key, or none, comes out as
    // something that the engine refuses, and encipher() turns that back into the
    // bytes on disk: a recovery or a checkpoint under a wrong key harms nothing.
    void decipher(quint32 pageNumber, uchar* page, size_t size) const;

    bool operator==(const PageKey& other) const { return material_ == other.material_; }

private:
    QByteArray material_;
    CryptoPP::AES::Encryption encryption_;
    CryptoPP::AES::Decryption decryption_;
};

// The keys of one open database file. None: the pages are plain.
struct PageCodec {
    std::shared_ptr<const PageKey> written;
    std::shared_ptr<const PageKey> read;
    // Old pages in a rollback journal go back into the file as they were, so
    // they stay under the old key while a database changes keys.
    std::shared_ptr<const PageKey> journal;

    void setAll(std::shared_ptr<const PageKey> key) { written = read = journal = std::move(key); }
    bool isPlain() const { return !written && !read; }
};
