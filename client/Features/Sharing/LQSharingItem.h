#pragma once

#include <QString>

// What is shared, as the service describes it. Any text may be empty.
struct LQSharingItem {
    QString type; // "song", ...
    QString identifier;
    QString title;
    QString subtitle; // author or artist
    QString message;  // may hold a link
    QString url;
    QString imageUrl;
    QString fromApp;
};
