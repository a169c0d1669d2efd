#pragma once

#include <QUrl>

namespace platform {
class WebEngine;
}
class QWidget;

// The one profile that all hosted pages share: cookies, cache, user agent, and
// what pages get from this machine instead of the network.
namespace WebProfile {

// Before the first use of the profile: told to empty its cache, the engine
// would drop the pages that are being loaded.
void removeCache();

// Made by the first use, which loads the page engine; ends with the application.
platform::WebEngine& shared();

// A page to read, without commands: for alerts.
QWidget* plainView(const QUrl& url);

} // namespace WebProfile
