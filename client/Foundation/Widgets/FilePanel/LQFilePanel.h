#pragma once

#include <QStringList>

// Lets the listener choose files or a folder of this machine, in a window that
// the whole application waits for.
struct LQFilePanel {
    QString title;          // says what happens to them, on the button too
    QString folder;         // where to begin
    QStringList types = {}; // the endings of the files on offer; without any a folder is chosen
    bool isMultiple = false;

    QStringList choose() const; // absolute paths; none: the listener doesn't want to
};
