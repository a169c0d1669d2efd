#pragma once

#include "Library/Database/LQDBRecords.h"

#include <memory>
#include <vector>

class LQSongPlaylist;

// Keeps one play list, the active one, for the next start.
class LQPlaylistStorageService {
public:
    // A list as it is stored.
    struct Queue {
        qint64 mode = 0;
        qint64 position = 0; // of the current item
        QString identifier = {};
        QVariantMap params = {};               // with what kind of list it is
        std::vector<LQDBListItems> items = {}; // without their list
        std::vector<LQDBSongInfo> songs = {};  // of the service, that the items name
    };

    static Queue snapshot(const LQSongPlaylist& list); // main thread
    // Of the songs either all are stored or the earlier ones stay. From any thread.
    static void save(const Queue& queue);

    static std::shared_ptr<LQSongPlaylist> lastSongPlaylist(); // main thread; an empty list at first
};
