/*
 * Serves requests from a page about favourite songs, the account, the network and a download list.
 * The favourite commands turn the text in "ids" into numbers and hand them to the song service in
 * Neighbours, whose callback carries the result to the page's success answer. The account is
 * answered straight from its source. The commands with exec get the view as well: one replies with
 * the network status through numberedReply, the other writes to the log and sends no reply.
 */
#include "LQPageCommands.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/LQReachabilityManager.h"
#include "Shell/LQCommandURL.h"
#include "Shell/Neighbours.h"

#include <QJsonArray>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

QVariantMap succeeded(bool yes) {
    return {{u"succeed"_s, yes}};
}

QVariantMap errorMessage(const QString& text) {
    return {{u"errorMessage"_s, text}};
}

// A piece that isn't a number becomes 0, and empty pieces are kept: "12,x,7" gives 12, 0, 7, and
// an empty text gives a single 0.
QList<qint64> numbers(const QString& ids) {
    QList<qint64> result;
    for (const QString& id : ids.split(u','))
        result << id.toLongLong();
    return result;
}

const QString idsMissing = u"Required parameter 'ids'!"_s;

} // namespace

void LQSongFavoriteCommand::invoke(const QVariantMap& param, Answer success, Answer failure) {
    const QString ids = param.value(u"ids"_s).toString();
    if (ids.isEmpty())
        return failure(errorMessage(idsMissing));
    // Must come before the conversion, since toLongLong would turn "12,13" into 0.
    if (ids.contains(u','))
        return failure(errorMessage(u"Supports favorite a single song only."_s));
    Neighbours::all().songCollect->setFavoriteForSong(ids.toLongLong(), LQFlag(param.value(u"quiet"_s)),
                                                      [success](bool yes) { success(succeeded(yes)); });
}

void LQSongUnfavoriteCommand::invoke(const QVariantMap& param, Answer success, Answer failure) {
    const QString ids = param.value(u"ids"_s).toString();
    if (ids.isEmpty())
        return failure(errorMessage(idsMissing));
    Neighbours::all().songCollect->unfavoriteSongs(numbers(ids),
                                                   [success](bool yes) { success(succeeded(yes)); });
}

void LQSongFavoriteIdsCommand::invoke(const QVariantMap& param, Answer success, Answer) {
    // No value asks for all favourites, an empty list for none of them. "ids" sent as "" is the
    // second case: it gives a 0, which is then removed.
    std::optional<QList<qint64>> ids;
    if (param.contains(u"ids"_s)) {
        ids = numbers(param[u"ids"_s].toString());
        ids->removeIf([](qint64 id) { return id <= 0; });
    }
    Neighbours::all().songCollect->fetchFavoriteSongIds(ids, [success](const QList<qint64>& favorites) {
        success(QVariantMap{{u"ids"_s, QVariantList(favorites.begin(), favorites.end())}});
    });
}

void LQUserHybridCommand::invoke(const QVariantMap&, Answer success, Answer) {
    success(Neighbours::all().account->source());
}

void LQNetworkHybridCommand::exec(PontelWebView& view, const QVariantMap& param) {
    const auto status = LQReachabilityManager::sharedIntance().networkStatus();
    // Every status but these two is answered with 0.
    const int answer = status == LQReachabilityManager::WiFi       ? 1
                       : status == LQReachabilityManager::Cellular ? 2
                                                                   : 0;
    numberedReply(view, param).responseSuccess(QVariantMap{{u"status"_s, answer}});
}

void LQDownloadListCommand::exec(PontelWebView&, const QVariantMap& param) {
    // Text that isn't a JSON array gives an empty one here, so the log says count=0.
    const auto list = QJsonDocument::fromJson(param.value(u"data"_s).toString().toUtf8()).array();
    LQLog(u"Default"_s, u"=== download/list: count=%1, ticket=%2"_s.arg(
                            QString::number(list.size()), param.value(u"pl_ticket"_s).toString()));
}
