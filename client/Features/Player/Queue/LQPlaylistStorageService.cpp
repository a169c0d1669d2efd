/*
 * Gives an empty queue and a null list and stores nothing, so callers must expect null.
 */
#include "LQPlaylistStorageService.h"
#include "Player/Playlist/LQSongPlaylist.h"
LQPlaylistStorageService::Queue LQPlaylistStorageService::snapshot(const LQSongPlaylist&) {
    return {};
}
void LQPlaylistStorageService::save(const Queue&) {}
std::shared_ptr<LQSongPlaylist> LQPlaylistStorageService::lastSongPlaylist() {
    return {};
}
