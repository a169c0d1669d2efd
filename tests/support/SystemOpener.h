#pragma once

#include <QDesktopServices>
#include <QObject>
#include <QStringList>
#include <QUrl>

// Stands in for the desktop, which would start a program for these addresses.
struct SystemOpener : QObject {
    Q_OBJECT
public:
    SystemOpener() {
        for (const char* scheme : {"http", "https", "file", "ssh"})
            QDesktopServices::setUrlHandler(scheme, this, "open");
    }
    ~SystemOpener() override {
        for (const char* scheme : {"http", "https", "file", "ssh"})
            QDesktopServices::unsetUrlHandler(scheme);
    }
    Q_INVOKABLE void open(const QUrl& url) { opened << url.toString(); }
    QStringList opened;
};
