/*
 * Fetches the release feed, picks the newest usable release and tells the user when an upgrade is
 * due. One check runs at a time: checking_ turns further calls away, while tellsAll_ lets a call
 * by the user make a running background check report its outcome. finish() handles the reply, and
 * both flags are cleared only after it returns.
 */
#include "UpdateChecker.h"

#include "Base/Environment/LQEnvironment.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/UserDefaults.h"

#include <QDesktopServices>
#include <QNetworkReply>
#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

namespace {

constexpr int transferTimeout = 15000;
constexpr qint64 longestFeed = 1 << 20;
const QString toldVersionKey = u"update.told.version"_s;

} // namespace

// Gathers one item at a time and judges it at its end tag, so the order of the elements inside
// doesn't matter.
std::optional<UpdateChecker::Release> UpdateChecker::newestRelease(const QByteArray& feed) {
    std::optional<Release> newest;
    Release release;
    QXmlStreamReader xml(feed);
    while (!xml.atEnd()) {
        const auto token = xml.readNext();
        if (token == QXmlStreamReader::StartElement && xml.name() == u"item") {
            // Also drops the channel's own description, which was read into release before the
            // first item.
            release = {};
        } else if (token == QXmlStreamReader::StartElement && xml.name() == u"description") {
            release.description = xml.readElementText(QXmlStreamReader::IncludeChildElements).trimmed();
        } else if (token == QXmlStreamReader::StartElement && xml.name() == u"enclosure") {
            release.version = xml.attributes().value("version"_L1).toString();
            release.page = QUrl(xml.attributes().value("url"_L1).toString(), QUrl::StrictMode);
        } else if (token == QXmlStreamReader::EndElement && xml.name() == u"item") {
            const bool opensInBrowser =
                release.page.scheme() == "https"_L1 || release.page.scheme() == "http"_L1;
            // Only a greater number replaces the newest: of equal versions the first stays, and a
            // number of 0 is never taken.
            const auto number = LQEnvironment::versionNumberFromString(release.version);
            if (opensInBrowser &&
                number > (newest ? LQEnvironment::versionNumberFromString(newest->version) : 0))
                newest = release;
        }
    }
    // Broken XML voids the whole feed, releases already read included.
    return xml.hasError() ? std::nullopt : newest;
}

void UpdateChecker::checkForUpdateInBackground(bool background) {
    // Before the early return, so that a user's request still counts for the check under way.
    tellsAll_ = tellsAll_ || !background;
    if (std::exchange(checking_, true))
        return;
    QNetworkRequest request(QUrl(LQEnvironment::environment().upgradeFeedsUrl()));
    request.setTransferTimeout(transferTimeout);
    QNetworkReply* const reply = network_.get(request);
    // The limit is 1,048,576 bytes. abort() ends the reply with an error, so finish() treats it as
    // a failed check.
    connect(reply, &QNetworkReply::downloadProgress, reply, [reply](qint64 received) {
        if (received > longestFeed)
            reply->abort();
    });
    connect(reply, &QNetworkReply::finished, this, [=, this] {
        finish(reply); // returns when what it shows has been closed
        checking_ = tellsAll_ = false;
    });
}

void UpdateChecker::finish(QNetworkReply* reply) {
    reply->deleteLater();
    const auto release =
        reply->error() == QNetworkReply::NoError ? newestRelease(reply->readAll()) : std::nullopt;
    if (!release) {
        // The error is 0 when the transfer went well but the feed had no usable release.
        LQStatistics::commitEvent(u"updater_abort"_s, {{u"error"_s, int(reply->error())}});
        if (tellsAll_)
            LQAlert::showTips(u"暂时无法检查更新，请稍后再试"_s, u"知道了"_s, {});
        return;
    }
    auto& environment = LQEnvironment::environment();
    environment.setLatestVersionString(release->version);
    if (!environment.needsUpgrade()) {
        if (tellsAll_)
            LQToast::show(u"当前已是最新版本"_s);
        return;
    }
    auto& defaults = platform::UserDefaults::standard();
    // A background check stays silent about a version already told; a user's request shows it
    // again.
    if (!tellsAll_ && defaults.value(toldVersionKey).toString() == release->version)
        return;
    defaults.setValue(toldVersionKey, release->version);
    LQAlert::showNews(release->description, u"发现新版本 %1"_s.arg(release->version), u"以后再说"_s,
                      u"去下载"_s, [page = release->page] { QDesktopServices::openUrl(page); }, {});
}
