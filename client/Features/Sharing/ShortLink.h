#pragma once

#include <QString>

#include <functional>

// A short link that leads to this address, from the microblog service. Null when
// there is none. Runs from the event loop.
void generateShortLink(const QString& url, std::function<void(const QString& link)> completion);
