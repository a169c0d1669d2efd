#pragma once

#include <QNetworkCookieJar>

// The gateway's cookies. Those with an expiry date are kept in a file that only
// the user can read; the rest end with the program.
class CookieStore : public QNetworkCookieJar {
    Q_OBJECT
public:
    static QString defaultPath();

    explicit CookieStore(const QString& path);

    bool insertCookie(const QNetworkCookie& cookie) override;
    bool deleteCookie(const QNetworkCookie& cookie) override;

private:
    void changed(const QNetworkCookie& cookie);
    void save() const;

    QString path_;
    bool saving_ = false;
};
