#pragma once

#include <QString>

class QWebEngineProfile;

// The one profile that all hosted pages share: cookies, cache, user agent, and
// what pages get from this machine instead of the network.
namespace WebProfile {

// Before the application object exists.
void prepare();

// Made by the first use, which loads the page engine; ends with the application.
QWebEngineProfile& shared();

} // namespace WebProfile
