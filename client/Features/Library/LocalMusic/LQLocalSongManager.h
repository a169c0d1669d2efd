#pragma once

#include "Song/LQLocalSong.h"
#include "platform/SerialQueue.h"

#include <QHash>

#include <atomic>
#include <functional>
#include <mutex>

class LQRemoteSong;

// Songs have come to local music or gone from it: operation ("add" or "remove") and
// songs, as pages read them. On the main thread.
inline const QString LQLocalMusicAudioCountChangedNotification =
    QStringLiteral("LQLocalMusicAudioCountChangedNotification");

// The songs whose files are in the music folder, and the ways into it and out. Look-ups
// answer from memory, on any thread. Everything that takes time runs in the background.
class LQLocalSongManager {
public:
    using Song = std::shared_ptr<LQLocalSong>;
    using Songs = QList<Song>;
    using Completion = std::function<void(const Songs& songs)>; // main thread; not called without any

    static LQLocalSongManager& sharedInstance();
    ~LQLocalSongManager();
    void setup(); // once, at launch

    // A song keeps its object while it is in local music.
    Songs localSongs() const;                    // the newest first
    Song localSongBySongId(qint64 songId) const; // null: none
    Song localSongByAudioId(qint64 audioId) const;
    Song localSongByPath(const QString& path) const;
    bool isLocalSongBySongId(qint64 songId) const { return localSongBySongId(songId) != nullptr; }

    // With a window that shows how far it is and lets the user stop it. Main thread. The
    // completion gets the songs in the files' order, those that were here before included.
    void importAudioFiles(const QStringList& paths, Completion completion = {});
    void importAudioWithDirectory(const QString& path, Completion completion = {}); // not its subfolders
    // What lies in the user's Music folder and isn't here yet.
    void importFromMusicDirectory();
    // Files of the music folder that no song stands for, and some from elsewhere; without a
    // window. When the application ends before all are done, there is no completion.
    void scanDiskRecovery(const QStringList& others = {}, const std::function<void()>& completion = {});

    // A finished download, on the calling thread. The source file stays.
    bool importDownloadSong(const std::shared_ptr<LQSong>& song, const QString& sourcePath);
    // The same for many. `progress` hears of each, with its new path, null after a failure.
    // When the application ends before all are done, there is no completion.
    using Download = std::pair<std::shared_ptr<LQSong>, QString>;
    void
    migrateDownloadSongs(const QList<Download>& songs,
                         const std::function<void(const Download& download, const QString& path)>& progress,
                         const std::function<void()>& completion); // main thread

    // Marks the songs as removed, also where a file or a row couldn't go.
    void deleteAudioWithSongs(const Songs& songs);

    // What a page asks for and takes long with thousands of songs, in the page's order. An import
    // begins once all that was asked for before is done.
    platform::SerialQueue& pageQueue() { return pageQueue_; }

private:
    struct Index;
    struct Import;

    LQLocalSongManager();
    std::shared_ptr<const Index> index() const;
    void reload();
    void run(const std::shared_ptr<Import>& import);
    struct Imported {
        Song song; // null: the file or its row couldn't be stored
        bool isNew = false;
    };
    // Tells of each file that it begins with, on some thread; leaves out the rest once
    // `isOver` says so.
    QList<Imported> importFiles(const QStringList& paths, const std::function<bool()>& isOver,
                                const std::function<void(const QString& path)>& begin);
    Imported addDownload(const LQSong& song, const QString& sourcePath);
    void repairIcons();
    void repairLengths();

    mutable std::mutex mutex_;           // of these two:
    std::shared_ptr<const Index> index_; // replaced as a whole
    QHash<QString, Song> added_;         // by path, since the index was made
    std::mutex reloading_;
    std::mutex importing_; // who looks for a file's song adds it before anyone else looks
    std::atomic<bool> isEnding_ = false;
    platform::SerialQueue pageQueue_, importQueue_, recoveryQueue_;
};
