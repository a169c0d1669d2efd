#pragma once

// The display stays awake while a song plays, if the settings say so.
namespace SleepPrevention {

void setUp(); // follows the player from now on
// After the setting has changed.
void checkStatusForSleep();

} // namespace SleepPrevention
