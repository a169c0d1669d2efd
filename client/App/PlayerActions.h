#pragma once

#include <QString>

// What menus, keys and buttons do to the player. `source` names the control for
// the usage statistics: "mainmenu", "key", "dockmenu", "remote-control", ...
namespace PlayerActions {

void playOrPause(const QString& source);
void playPrevious(const QString& source);
void playNext(const QString& source);
void volumeUp();
void volumeDown();
// Asks first whether the song is a favourite now. Nothing without a song.
void toggleFavorite(const QString& source, bool quiet);

} // namespace PlayerActions
