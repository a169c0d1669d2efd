#include "Player/Service/LQPlayerService.h"

void LQPlayerService::radioGuess() {}
void LQPlayerService::radioPrivate() {}
void LQPlayerService::radioDifferent() {}
void LQPlayerService::radioArtist(qint64) {}
void LQPlayerService::radioSimilarSongs(qint64) {}
