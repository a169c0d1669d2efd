#pragma once

// What pages ask and hear of favourites and song lists, and what the client
// hears of those that pages change through the gateway.
void registerSongListCommands();
