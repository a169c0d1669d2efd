#pragma once

#include "platform/WebEngine.h"

// Sends a page's requests for what an installed package holds to a scheme that
// serves it from there: scripts, styles, pictures and fetched data; pages
// themselves are placed by their container.
namespace LQWebViewResourceFilter {

// Where to get a part of a page from; empty: from where it says.
QUrl replacePart(const QUrl& url);

// Those of packages, and the one for covers of the user's own songs:
// imgfile:///path, inside the image folder and for pages of the service only. In
// place of everything else pages see the default picture.
QList<platform::WebScheme> schemes();

} // namespace LQWebViewResourceFilter
