#pragma once

#include <QString>

// The user's folders, without a trailing slash. Each follows its XDG variable
// at the time of the call, which is how tests point them into a temporary home.
namespace platform::paths {

// "com.pelora.macclient": names the client's own folders, its bus name and its desktop file.
QString bundleIdentifier();

QString home();
QString applicationSupport();       // shared by all applications: ~/.local/share
QString clientApplicationSupport(); // applicationSupport()/bundleIdentifier()
QString caches();                   // ~/.cache/bundleIdentifier()
QString preferences();              // ~/.config/bundleIdentifier()
QString music();

// Closes the client's own folders to the machine's other users. What was played
// and which pages were seen lies there in many files.
void makePrivate();

} // namespace platform::paths
