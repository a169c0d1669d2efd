#pragma once

// "debug:" links, for those who work on the client: usage events, the
// environment, the address of updates.
void registerDebuggingCommands();
