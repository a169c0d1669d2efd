#pragma once

#include <QString>

// The user's folders of this program, which it shares with the processes that it
// starts itself.
namespace TestHome {

QString path();

// Runs a test named DISABLED_... of this program in a process of its own.
void runInNewProcess(const char* test);

} // namespace TestHome
