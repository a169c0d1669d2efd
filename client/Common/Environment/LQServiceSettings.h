#pragma once

#include <QString>
#include <QUrl>

// Where the music service's hosts are. Whoever runs the service changes them here.
namespace LQServiceSettings {

inline const QString testWebHost = QStringLiteral("h5-test.pelora.example");
inline const QString preReleaseWebHost = QStringLiteral("h5-pre.pelora.example");
inline const QString webHost = QStringLiteral("h5.pelora.example");
inline const QString updateFeedHost = QStringLiteral("download.pelora.example");
inline const QString oldPictureHost = QStringLiteral("img-old.pelora.example");
inline const QString pictureHost = QStringLiteral("img.pelora.example");

// A service under development (PELORA_SERVICE, a base like http://127.0.0.1:8001)
// takes the place of every host. Empty as a rule.
inline QUrl developmentService() {
    return QUrl(qEnvironmentVariable("PELORA_SERVICE"));
}

} // namespace LQServiceSettings
