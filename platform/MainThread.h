#pragma once

#include <chrono>
#include <functional>

class QObject;

namespace platform {

bool isMainThread();

// Runs the task on a later turn of the main event loop. From any thread.
void runOnMainThread(std::function<void()> task);

// The same after a delay, unless `context` (an object of the main thread) has gone by then.
void runOnMainThreadAfter(std::chrono::milliseconds delay, QObject* context, std::function<void()> task);

} // namespace platform
