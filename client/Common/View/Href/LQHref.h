#pragma once

#include <QObject>
#include <QString>
#include <functional>

// Posted at each click on a control with an href; user info: "href".
inline const QString LQHrefDidClickNotification = QStringLiteral("LQHrefDidClickNotification");
inline const QString LQHrefKey = QStringLiteral("href");

// Makes controls follow a command URL when they are clicked.
namespace LQHref {

// Runs hrefs for the whole client; one handler, the application shell's.
void registerHrefClickHandler(std::function<void(QObject* sender, const QString& href)> handler);
// Announces the click, then runs the handler.
void postHrefDidClick(QObject* sender, const QString& href);

QString of(const QObject* control);
void remember(QObject* control, const QString& href);

// For anything with a signal clicked(). A later href replaces the earlier one.
template <class Control>
void set(Control* control, const QString& href) {
    const bool connected = !of(control).isNull();
    remember(control, href.isNull() ? QStringLiteral("") : href);
    if (!connected)
        QObject::connect(control, &Control::clicked, control,
                         [control] { postHrefDidClick(control, of(control)); });
}

} // namespace LQHref
