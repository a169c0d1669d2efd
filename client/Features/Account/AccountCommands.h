#pragma once

// Signing in, and what pages ask and hear of the user.
void registerAccountCommands();
