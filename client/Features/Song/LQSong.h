#pragma once

#include <QVariantMap>

#include <memory>

// A song as every part of the client passes it on, always as a
// std::shared_ptr. Two objects are one song only when they are one object;
// compare songId or, for local songs, audioId otherwise.
//
// Plain data without a lock: the thread that reads the record builds it, the
// main thread uses it from then on.
class LQSong {
public:
    LQSong() = default;
    explicit LQSong(const QVariantMap& record) { readSong(record); }
    virtual ~LQSong() = default;
    LQSong(const LQSong&) = delete; // see copy()
    LQSong& operator=(const LQSong&) = delete;

    // Sets every field from a song record of the service; what the record lacks becomes empty.
    virtual void updateWithDictionary(const QVariantMap& record) { readSong(record); }
    // Another object of the same class: read anew from the record, with this one's fields of LQSong.
    virtual std::shared_ptr<LQSong> copy() const;

    // What the song was last read from; empty for one built field by field.
    const QVariantMap& sourceDictionary() const { return sourceDictionary_; }

    virtual bool canChangeQuality() const { return true; }
    virtual QList<qint64> availableQualities() const { return {}; }  // of those offered to the listener
    virtual QString listenUrlForQuality(qint64) const { return {}; } // an address or a file's path

    qint64 songId = 0; // the service's; none: 0 or less
    QString songName;
    quint64 length = 0; // seconds
    QString singers;    // all names, as one text to show
    quint64 albumId = 0;
    QString albumName;
    QString albumLogo; // an address, of a file too
    quint64 artistId = 0;
    QString artistName;
    QString artistLogo;

    // The signed-in user likes it. Belongs to this object alone: no record and no copy carries it.
    bool favorite = false;

protected:
    void copyFieldsTo(LQSong& copy) const;

private:
    void readSong(const QVariantMap& record);

    QVariantMap sourceDictionary_;
};

using LQSongs = QList<std::shared_ptr<LQSong>>;
