#include "LQNowPlayingInfoUpdater.h"

void LQNowPlayingInfoUpdater::setUp() {}
