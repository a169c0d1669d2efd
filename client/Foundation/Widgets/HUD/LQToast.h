#pragma once

#include <QString>

// A short message that goes away by itself. There is one at a time: the next
// replaces it and starts its time anew. It appears over the window that has the
// keyboard, and not at all when none has.
class LQToast {
public:
    static void show(const QString& message, double seconds = 1.5);
    // For whoever brings a window to the front: until the keyboard is there, the newest message waits for it.
    static void expectKeyboard();
};
