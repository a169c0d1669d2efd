#pragma once

#include <QString>
#include <functional>

class QObject;

// Posted at each click on a control with an href; user info: "href".
inline const QString LQHrefDidClickNotification = QStringLiteral("LQHrefDidClickNotification");
inline const QString LQHrefKey = QStringLiteral("href");

// Where every clicked href ends up. Main thread only.
namespace LQCommon {

// Runs hrefs for the whole client; one handler, the application shell's.
void registerHrefClickHandler(std::function<void(QObject* sender, const QString& href)> handler);
// Announces the click, then runs the handler.
void postHrefDidClick(QObject* sender, const QString& href);

} // namespace LQCommon
