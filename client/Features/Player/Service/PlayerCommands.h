#pragma once

// What links, menus and pages have the player do.
void registerPlayerCommands();
// What pages ask of it, and hear.
void registerPlayerPageCommands();
