#pragma once

// The player's commands and events, for the interim player.
void registerInterimCommands();
