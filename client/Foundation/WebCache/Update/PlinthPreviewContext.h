#pragma once

#include <QString>

#include <functional>

class Plinth;

// For developers of pages: installs an app's package as it is being worked on,
// whatever the published configuration says. The messages tell how far it is;
// they come from the background. False: no name.
bool previewApp(Plinth& plinth, const QString& appName, std::function<void(const QString& message)> callback);
