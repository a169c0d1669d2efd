#pragma once

// What pages can ask whichever features there are: events, calls of the
// gateway, an upload, the network's state. And the way back to them.
void registerBridgeCommands();
