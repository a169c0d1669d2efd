#pragma once

#include <QUrl>

class QWebEngineProfile;
class QWidget;

// The one profile that all hosted pages share: cookies, cache, user agent, and
// what pages get from this machine instead of the network.
namespace WebProfile {

// Before the application object exists.
void prepare();

// Before the first use of the profile: told to empty its cache, the engine
// would drop the pages that are being loaded.
void removeCache();

// Made by the first use, which loads the page engine; ends with the application.
QWebEngineProfile& shared();

// A page to read, without commands: for alerts.
QWidget* plainView(const QUrl& url);

} // namespace WebProfile
