#pragma once

#include <QString>
#include <QUrl>

// Where the music service's hosts are. Whoever runs the service changes them here.
namespace LQServiceSettings {

inline const QString testWebHost = QStringLiteral("h5-test.pelora.example");
inline const QString preReleaseWebHost = QStringLiteral("h5-pre.pelora.example");
inline const QString webHost = QStringLiteral("h5.pelora.example");
inline const QString testGatewayHost = QStringLiteral("gw-test.pelora.example");
inline const QString secondTestGatewayHost = QStringLiteral("gw-test2.pelora.example");
inline const QString preReleaseGatewayHost = QStringLiteral("gw-pre.pelora.example");
inline const QString gatewayHost = QStringLiteral("gw.pelora.example");
// Shows the usage events that the service received. Empty: events stay on this machine.
inline const QString statisticsHost;
inline const QString telemetryHost = QStringLiteral("telemetry.pelora.example");
inline const QString updateFeedHost = QStringLiteral("download.pelora.example");
inline const QString oldPictureHost = QStringLiteral("img-old.pelora.example");
inline const QString pictureHost = QStringLiteral("img.pelora.example");

// Every host of the service's pages ends with it.
inline const QString webDomain = QStringLiteral("pelora.example");
// Scripts, styles and pictures of pages.
inline const QString contentHostDomain = QStringLiteral("cdn.pelora.example");
// The site's name as long links spell it; the bare domain leads to the same pages.
inline const QString siteHost = QStringLiteral("www.pelora.example");

// Packages of hosted pages: their configuration documents, the packages, and those under development.
inline const QString packageConfigHost = QStringLiteral("config.pelora.example");
inline const QString packageHost = QStringLiteral("packages.pelora.example");
inline const QString packagePreviewHost = QStringLiteral("packages-dev.pelora.example");
// Whose key signs packages: an X.509 certificate, DER in Base64. Without one no
// package is installed from the network: hosted pages then come from it, or with the application.
inline const QByteArray packageSigner;

// Its cookie "abt" says which variant of the pages a user gets.
inline const QString partnerSiteHost = QStringLiteral("h5.partner.example");

// Pages of others that take what a listener shares.
inline const QString microblogShareHost = QStringLiteral("service.weibo.com");
inline const QString messengerShareHost = QStringLiteral("connect.qq.com");
inline const QString spaceShareHost = QStringLiteral("sns.qzone.qq.com");
inline const QString microblogApiHost = QStringLiteral("api.t.sina.com.cn");
// What the microblog service knows the client by. Short links are asked for with the
// first, then the second; the share page gets the second. The user defaults
// "share.microblog.key_a" and "share.microblog.key_b" go before these.
inline const QString microblogKeyA = QStringLiteral("1000000001");
inline const QString microblogKeyB = QStringLiteral("100000001");

// Where each start is counted for the statistics of earlier versions. Empty: nowhere.
inline const QUrl usagePing;

// What the client is called at the gateway and the statistics service.
inline const QString appKey = QStringLiteral("20000001");
inline const QString statisticsSecret = QStringLiteral("zqv");

// A service under development (PELORA_SERVICE, a base like http://127.0.0.1:8001)
// takes the place of every host. Empty as a rule.
inline QUrl developmentService() {
    return QUrl(qEnvironmentVariable("PELORA_SERVICE"));
}

struct PackageHosts { // with their schemes
    QString config, packages, previews;
};

inline PackageHosts packageHosts() {
    const QString development = qEnvironmentVariable("PELORA_SERVICE");
    if (!development.isEmpty())
        return {development, development, development};
    return {QStringLiteral("https://") + packageConfigHost, QStringLiteral("https://") + packageHost,
            QStringLiteral("http://") + packagePreviewHost};
}

// A service under development signs with a key of its own (PELORA_PACKAGE_SIGNER).
inline QByteArray packageCertificate() {
    return developmentService().isEmpty() ? packageSigner : qgetenv("PELORA_PACKAGE_SIGNER");
}

// A page of the service's web site, with "_outside" in its query for the system's browser.
inline QString sitePage(const QString& path) {
    const QString development = qEnvironmentVariable("PELORA_SERVICE");
    return (development.isEmpty() ? QStringLiteral("https://") + siteHost : development) + path;
}

// What the settings lead to, in the system's browser.
inline QString termsUrl() {
    return sitePage(QStringLiteral("/pelora/legal-agreement?_outside=1"));
}
inline QString mobileAppUrl() {
    return sitePage(QStringLiteral("/apps/mobile?_outside=1"));
}

// Where pages' pictures are uploaded to, and looked at afterwards.
inline QString pictureUpload() {
    const QString development = qEnvironmentVariable("PELORA_SERVICE");
    return development.isEmpty() ? QStringLiteral("https://upload.pelora.example")
                                 : development + QStringLiteral("/upload");
}

// Shown in place of a cover that is missing.
inline QUrl defaultPicture() {
    QUrl url = developmentService();
    if (url.isEmpty())
        url = QUrl(QStringLiteral("https://") + pictureHost);
    url.setPath(QStringLiteral("/images/album/default.png"));
    return url;
}

} // namespace LQServiceSettings
