#pragma once

#include <filesystem>
#include <functional>

// The disk under every database of the test program, which can fail on request.
//
// Tests that run processes of their own belong to suites named "...DeathTest". GoogleTest runs those
// first, before any other has left threads behind, which don't go well with forks.
namespace FaultyDisk {

// The write after `writes` more fails, and all that follow, as on a full disk. It has room again
// without the file `filler`.
void fillUpAfter(int writes, const std::filesystem::path& filler = "/");
void empty();

// Nothing can be written or created, as on a disk that is mounted for reading.
void setReadOnly(bool isReadOnly);

int writeCount();

// Runs the work in a process of its own, which dies in the middle of the write
// after `writes` more. False when the work ended before. No database may be open
// in this process meanwhile.
bool runAndKill(int writes, const std::function<void()>& work);

// The same without a death; the process ends without closing anything.
void runInProcesses(int count, const std::function<void(int index)>& work);

} // namespace FaultyDisk
