#pragma once

#include <QString>

#include <memory>

class LQSong;

// A song as the player's views show it.
struct LQSimpleSongVM {
    LQSimpleSongVM() = default;
    explicit LQSimpleSongVM(const std::shared_ptr<LQSong>& song) { updateWithSong(song); }

    void updateWithSong(const std::shared_ptr<LQSong>& song); // null: none, all empty

    bool isEmpty() const { return isLocal && audioId == 0; }
    qint64 identifier() const { return songId.toLongLong(); }
    bool isSameSong(const LQSimpleSongVM& other) const; // downloaded or not

    // Where a click on the names leads; the album's is null without an album.
    QString songHref() const;
    QString artistHref() const;
    QString albumHref() const;

    bool isPlaying = false;               // set by views that show several songs
    bool isLocal = true;                  // the service doesn't know it
    bool isRemoved = false;               // its file has gone
    QString songId = QStringLiteral("0"); // the service's
    qint64 audioId = 0;                   // in local music; 0: not there
    QString coverImage;                   // an address
    QString songName;
    QString artistName;
    quint64 artistId = 0;
    QString albumName;
    quint64 albumId = 0;
    double duration = 0; // seconds
};
