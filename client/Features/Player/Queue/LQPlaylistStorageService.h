#pragma once

#include <QVariantMap>

#include <memory>
#include <vector>

class LQSongPlaylist;

// Keeps one play list, the active one, for the next start.
class LQPlaylistStorageService {
public:
    // A list as it is stored.
    struct Queue {
        struct Item {
            qint64 position = 0; // in the list
            qint64 audioId = 0;  // of a local song, else:
            QVariantMap song;    // a row of song_info
        };
        qint64 mode = 0;
        qint64 position = 0; // of the current item
        QString identifier;
        QVariantMap params; // what makes it the kind of list that it is
        std::vector<Item> items;
    };

    static Queue snapshot(const LQSongPlaylist& list); // main thread
    // Either all of the queue is stored or the earlier one stays. From any thread.
    static void save(const Queue& queue);

    // An empty list on the first start; null for a list of a kind that is unknown here.
    static std::shared_ptr<LQSongPlaylist> lastSongPlaylist(); // main thread
};
