#include "CookieStore.h"

#include "platform/Paths.h"
#include "platform/PrivateFile.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QNetworkCookie>

using namespace Qt::StringLiterals;

QString CookieStore::defaultPath() {
    return platform::paths::clientApplicationSupport() + u"/gateway.cookies"_s;
}

CookieStore::CookieStore(const QString& path) : path_(path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return;
    const QDateTime now = QDateTime::currentDateTimeUtc();
    QList<QNetworkCookie> cookies = QNetworkCookie::parseCookies(file.readAll());
    cookies.removeIf([&](const QNetworkCookie& cookie) { return cookie.expirationDate() < now; });
    setAllCookies(cookies);
}

// The base class replaces a cookie by deleting and inserting it, and an expired
// one arrives as a deletion, so these two see every change.
bool CookieStore::insertCookie(const QNetworkCookie& cookie) {
    const bool inserted = QNetworkCookieJar::insertCookie(cookie);
    changed(cookie);
    return inserted;
}

bool CookieStore::deleteCookie(const QNetworkCookie& cookie) {
    const bool deleted = QNetworkCookieJar::deleteCookie(cookie);
    if (deleted)
        changed(cookie);
    return deleted;
}

void CookieStore::changed(const QNetworkCookie& cookie) {
    if (cookie.isSessionCookie() || std::exchange(saving_, true))
        return;
    // One write for all cookies of an answer.
    QMetaObject::invokeMethod(
        this,
        [this] {
            saving_ = false;
            save();
        },
        Qt::QueuedConnection);
}

void CookieStore::save() const {
    QDir().mkpath(QFileInfo(path_).path());
    QByteArray lines;
    for (const QNetworkCookie& cookie : allCookies()) {
        if (!cookie.isSessionCookie())
            lines += cookie.toRawForm() + '\n';
    }
    platform::writePrivateFile(path_, lines);
}
