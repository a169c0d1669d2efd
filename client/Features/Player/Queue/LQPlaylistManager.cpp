/*
 * Provides a single shared manager that keeps no lists: lookups of lists and statistics give null,
 * which callers must expect, and the other calls change nothing.
 */
#include "LQPlaylistManager.h"

LQPlaylistManager& LQPlaylistManager::sharedInstance() {
    // Made on the first call, then kept until exit.
    static LQPlaylistManager manager;
    return manager;
}

std::shared_ptr<LQSongPlaylist> LQPlaylistManager::activeList() {
    return {};
}

std::shared_ptr<LQSongPlaylist> LQPlaylistManager::listById(const QString&) {
    return {};
}

void LQPlaylistManager::activePlaylist(const std::shared_ptr<LQSongPlaylist>&) {}
void LQPlaylistManager::activePlaylistByIdentifier(const QString&) {}
void LQPlaylistManager::openOfflineMode(bool) {}

std::shared_ptr<LQPlayerStatistics> LQPlaylistManager::activeStatisicsUtil() {
    return {};
}

void LQPlaylistManager::registerStatisicsObject(std::shared_ptr<LQPlayerStatistics>, const QString&) {}
