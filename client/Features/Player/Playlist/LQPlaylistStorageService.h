#pragma once

#include "Song/LQSong.h"

#include <vector>

class LQSongPlaylist;

// Keeps one play list, the active one, for the next start.
class LQPlaylistStorageService {
public:
    // A list as it is at one moment. Its songs are read later, in the background.
    struct Queue {
        struct Item {
            qint64 position = 0;                // in the list
            qint64 identifier = 0;              // the service's, or an imported song's audioId
            std::shared_ptr<const LQSong> song; // null: an imported one
        };
        qint64 mode = 0;
        qint64 position = 0; // of the current item
        QString identifier = {};
        QVariantMap params = {}; // with what kind of list it is
        std::vector<Item> items = {};
    };

    static Queue snapshot(const LQSongPlaylist& list); // main thread
    // Of the songs either all are stored or the earlier ones stay. From any thread.
    static void save(const Queue& queue);

    static std::shared_ptr<LQSongPlaylist> lastSongPlaylist(); // main thread; an empty list at first
};
