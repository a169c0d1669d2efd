#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

// Streams that arrive in pieces. Until one is complete it grows in a buffer file,
// which outlives the run and which the modules share; then it moves into the
// module's "stream_files" folder. From any thread, but the pieces of one key from
// one at a time, in order.
class UVFSStreamCache {
public:
    explicit UVFSStreamCache(const QString& module) : module_(module) {}

    // How much of the stream is there from its beginning, which is where the next
    // piece continues; -1 for nothing.
    qint64 resumingDataLengthForKey(const QString& key);
    // `offset` is where the piece stands in the stream, or where the run of pieces
    // that it belongs to began. A piece that doesn't continue what is there
    // starts the buffer anew.
    void writeData(const QByteArray& data, quint64 offset, const QString& key);
    // None while part of the range is missing.
    std::optional<QByteArray> readDataForKey(const QString& key, quint64 location, quint64 length);
    // The stream is complete. A buffer that lacks its beginning is of no use and stays behind.
    void finishWriteFileForKey(const QString& key);

    QString cachedFilePathForKey(const QString& key) const; // null when there is none
    void removeCachedFileForKey(const QString& key);
    quint64 totalByte() const;
    void trimToTime(double ageInSeconds);
    void trimToBytes(quint64 bytes);

private:
    QString finishedFilePath(const QString& key) const; // null for a module without a folder
    const QString module_;
};
