#include "UpdateChecker.h"

#include "Base/Environment/LQEnvironment.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Alert/LQAlert.h"

#include <QDesktopServices>
#include <QNetworkReply>
#include <QXmlStreamReader>

namespace {

constexpr int transferTimeout = 15000;
constexpr qint64 longestFeed = 1 << 20;

} // namespace

std::optional<UpdateChecker::Release> UpdateChecker::newestRelease(const QByteArray& feed) {
    std::optional<Release> newest;
    Release release;
    QXmlStreamReader xml(feed);
    while (!xml.atEnd()) {
        const auto token = xml.readNext();
        if (token == QXmlStreamReader::StartElement && xml.name() == u"item") {
            release = {};
        } else if (token == QXmlStreamReader::StartElement && xml.name() == u"description") {
            release.description = xml.readElementText(QXmlStreamReader::IncludeChildElements).trimmed();
        } else if (token == QXmlStreamReader::StartElement && xml.name() == u"enclosure") {
            release.version = xml.attributes().value(QLatin1String("version")).toString();
            release.page = QUrl(xml.attributes().value(QLatin1String("url")).toString(), QUrl::StrictMode);
        } else if (token == QXmlStreamReader::EndElement && xml.name() == u"item") {
            const bool opensInBrowser = release.page.scheme() == QLatin1String("https") ||
                                        release.page.scheme() == QLatin1String("http");
            const auto number = LQEnvironment::versionNumberFromString(release.version);
            if (opensInBrowser &&
                number > (newest ? LQEnvironment::versionNumberFromString(newest->version) : 0))
                newest = release;
        }
    }
    return xml.hasError() ? std::nullopt : newest;
}

void UpdateChecker::checkForUpdateInBackground(bool background) {
    QNetworkRequest request(QUrl(LQEnvironment::environment().upgradeFeedsUrl()));
    request.setTransferTimeout(transferTimeout);
    QNetworkReply* const reply = network.get(request);
    connect(reply, &QNetworkReply::downloadProgress, reply, [reply](qint64 received) {
        if (received > longestFeed)
            reply->abort();
    });
    connect(reply, &QNetworkReply::finished, this, [=, this] { finish(reply, background); });
}

void UpdateChecker::finish(QNetworkReply* reply, bool background) {
    reply->deleteLater();
    const auto release =
        reply->error() == QNetworkReply::NoError ? newestRelease(reply->readAll()) : std::nullopt;
    if (!release) {
        LQStatistics::commitEvent(QStringLiteral("updater_abort"),
                                  {{QStringLiteral("error"), int(reply->error())}});
        if (!background)
            LQAlert::showTips(QStringLiteral("暂时无法检查更新，请稍后再试"));
        return;
    }
    auto& environment = LQEnvironment::environment();
    environment.setLatestVersionString(release->version);
    if (environment.needsUpgrade())
        LQAlert::showNews(release->description, QStringLiteral("发现新版本 %1").arg(release->version),
                          QStringLiteral("以后再说"), QStringLiteral("去下载"),
                          [page = release->page] { QDesktopServices::openUrl(page); }, {});
    else if (!background)
        LQAlert::showTips(QStringLiteral("当前已是最新版本"));
}
