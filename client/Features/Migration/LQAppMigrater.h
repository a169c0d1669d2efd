#pragma once

#include <chrono>
#include <functional>

// The data of the client's earlier version, which had another identifier and so another
// folder: sign-in, settings, play queue and music database. Once.
//
// They are copied beside the client's own while it runs, and take their place at the next
// start, before anything is open. Until all of it is copied nothing changes.
namespace LQAppMigrater {

void relaunchAppAfterDelay(std::chrono::milliseconds delay);

// Main thread, while the main window can be seen. `true` when data was copied and the
// application is about to start anew.
void migrateWithCompletion(
    const std::function<void(bool migrated)>& completion = {},
    const std::function<void(std::chrono::milliseconds delay)>& relaunch = relaunchAppAfterDelay);

// At each start, before anything of the client opens its data, and while no other
// instance runs.
void finish();

} // namespace LQAppMigrater
