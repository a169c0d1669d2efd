#pragma once

#include "PageCipher.h"

#include <sqlite3.h>

#include <vector>

// One file as the engine sees it; this one passes everything on. All functions
// return the engine's result codes.
class CipherFile {
public:
    explicit CipherFile(sqlite3_file* disk) : disk_(disk) {}
    virtual ~CipherFile() = default;

    virtual int read(void* out, int size, sqlite3_int64 offset) { return readDisk(out, size, offset); }
    virtual int write(const void* data, int size, sqlite3_int64 offset) {
        return writeDisk(data, size, offset);
    }
    virtual PageCodec* codec() { return nullptr; }

protected:
    int readDisk(void* out, int size, sqlite3_int64 offset) {
        return disk_->pMethods->xRead(disk_, out, size, offset);
    }
    int writeDisk(const void* data, int size, sqlite3_int64 offset) {
        return disk_->pMethods->xWrite(disk_, data, size, offset);
    }

    sqlite3_file* disk_;
    std::vector<uchar> buffer_; // one page or frame on its way
};

class DatabaseFile : public CipherFile {
public:
    using CipherFile::CipherFile;
    int read(void* out, int size, sqlite3_int64 offset) override;
    int write(const void* data, int size, sqlite3_int64 offset) override;
    PageCodec* codec() override { return &keys_; }

private:
    PageCodec keys_;
};

// The rollback journal: headers, then records of a page number, the page as it
// was, and a checksum. The engine moves each of the three with a call of its
// own, which is how a page is told from everything else.
class JournalFile : public CipherFile {
public:
    JournalFile(sqlite3_file* disk, const PageCodec& keys) : CipherFile(disk), keys_(keys) {}
    int read(void* out, int size, sqlite3_int64 offset) override;
    int write(const void* data, int size, sqlite3_int64 offset) override;

private:
    bool isPage(int size, sqlite3_int64 offset) const;
    void passNumber(quint32 number, sqlite3_int64 offset);
    void passPage(const uchar* cipher, const uchar* plain, int size, sqlite3_int64 offset);

    const PageCodec& keys_;
    quint32 pageNumber_ = 0;
    sqlite3_int64 pageOffset_ = -1;     // where the page of that number would begin
    sqlite3_int64 checksumOffset_ = -1; // where the checksum of the last page stands
    quint32 checksumDifference_ = 0;    // ciphertext minus plain text
};

// The write-ahead log: a header, then frames of a frame header and a page. Its
// checksums form a chain over the whole log, on disk over ciphertext, while the
// engine computes them over plain pages. What a frame needs of the chain is
// always taken from the disk, since any process may have written the frame before.
class LogFile : public CipherFile {
public:
    LogFile(sqlite3_file* disk, const PageCodec& keys) : CipherFile(disk), keys_(keys) {}
    int read(void* out, int size, sqlite3_int64 offset) override;
    int write(const void* data, int size, sqlite3_int64 offset) override;

private:
    struct Checksum {
        quint32 first = 0;
        quint32 second = 0;
        bool operator==(const Checksum&) const = default;
    };
    static Checksum storedChecksum(const uchar* bytes);
    static void storeChecksum(uchar* bytes, Checksum checksum);
    static void extend(Checksum& checksum, const uchar* data, size_t size, bool bigEndian);
    static void extendByFrame(Checksum& checksum, const uchar* frame, size_t size, bool bigEndian);

    int readLogHeader(void* out);
    int readPage(void* out, int size, sqlite3_int64 offset);
    int readFrame(uchar* out, int size, sqlite3_int64 offset);
    int writePage(const void* data, int size, sqlite3_int64 offset);
    int signFrame(sqlite3_int64 offset); // gives the frame in `buffer` its place in the chain

    const PageCodec& keys_;

    // A frame header waits here for its page.
    uchar heldHeader_[24] = {};
    sqlite3_int64 heldOffset_ = -1;

    // The engine repairs the chain of frames that it wrote out of order. It
    // begins by reading one checksum; nothing else does that.
    bool repairing_ = false;
    sqlite3_int64 repairedOffset_ = -1;

    // Recovery reads the log from its beginning and stops at the first frame
    // whose checksum doesn't fit.
    sqlite3_int64 recoveryOffset_ = -1;
    bool recoveryBigEndian_ = false;
    Checksum cipherChain_;
    Checksum plainChain_;
};
