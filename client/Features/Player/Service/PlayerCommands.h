#pragma once

// What pages and links have the player do, and what pages hear of it.
void registerPlayerCommands();
void registerPlayerPageCommands();
