#pragma once

#include "Storage/Database/UlvoDB.h"

// The music database: songs in local music, their files and lists, the saved play
// queue, downloads under way, lyrics. Open from the first use to the end.
class LQDBManager {
public:
    static LQDBManager& sharedInstance(); // from any thread

    explicit LQDBManager(const QString& path);
    static QString dbPath();

    // Closed when the file can't be opened, for instance because a later version of the
    // client has written it: then nothing is found and nothing stored in this run.
    UlvoDB database() const { return database_; }
    int oldVersion() const { return oldVersion_; } // of the file when this run upgraded it; else -1

    // What is stored by now outlives a power cut; otherwise the last seconds may not.
    static void flush();

    // Reads all of the file. If a part of it is damaged, all else goes into a new one, and the
    // old one stays beside it as ".bad". Answers whether that was so, now or when the file was
    // opened. Takes its time.
    bool repair();

private:
    void prepare();

    int oldVersion_ = -1;
    bool wasRebuilt_ = false; // when it was opened
    UlvoDB database_;
};

// The shared database's, for those who need no more of it.
inline UlvoDB musicDatabase() {
    return LQDBManager::sharedInstance().database();
}
