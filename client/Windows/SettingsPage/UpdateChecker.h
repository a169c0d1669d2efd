#pragma once

#include <QByteArray>
#include <QNetworkAccessManager>
#include <QUrl>

#include <optional>

// Tells of newer versions and leads to their download page; installs nothing.
class UpdateChecker : public QObject {
    Q_OBJECT
public:
    struct Release {
        QString version;
        QString description; // plain text
        QUrl page;
    };

    using QObject::QObject;

    // Reads the environment's feed as it is now. In the background only a newer
    // version is worth a word, and each only once; otherwise every outcome is.
    // Whoever asks while a check runs or its outcome shows gets no second one.
    void checkForUpdateInBackground(bool background);

    // The newest release that a feed (RSS) offers with a usable page.
    static std::optional<Release> newestRelease(const QByteArray& feed);

private:
    void finish(QNetworkReply* reply);

    QNetworkAccessManager network_;
    bool checking_ = false;
    bool tellsAll_ = false; // somebody waits for the outcome
};
