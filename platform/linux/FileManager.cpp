/*
 * Asks the desktop's file manager over D-Bus to show a file in its folder, and opens just the
 * folder if that call fails. The call is asynchronous, so revealFile returns before the outcome is
 * known.
 */
#include "platform/FileManager.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

using namespace Qt::StringLiterals;

void platform::revealFile(const QString& path) {
    auto call =
        QDBusMessage::createMethodCall(u"org.freedesktop.FileManager1"_s, u"/org/freedesktop/FileManager1"_s,
                                       u"org.freedesktop.FileManager1"_s, u"ShowItems"_s);
    call << QStringList(QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded)) << QString();
    auto* const answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call));
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer,
                     [path](QDBusPendingCallWatcher* reply) {
                         // The watcher has no parent, so it has to delete itself once the answer
                         // is in.
                         reply->deleteLater();
                         if (reply->isError()) // a file manager that doesn't offer it
                             QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).path()));
                     });
}
