#include "LQApiCommand.h"

#include "Gateway/LQHTTPManager.h"
#include "Shell/LQCommandURL.h"
#include "platform/NotificationCenter.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QSet<QString>& aspectApis() {
    static QSet<QString> apis;
    return apis;
}

enum class From { Parameters, Data };

// What a successful call has changed.
struct Change {
    QString api;
    bool prefix;    // also APIs that only begin with the name
    bool mayRefuse; // the answer says under "status" whether anything changed
    QString notification;
    From idFrom;
    QString idKey;
    QString type;
    QString action;
    bool favorite;
};

const std::vector<Change>& changes() {
    static const QString lists = u"LQUserCollectDidChangeNotification"_s,
                         albums = u"LQFavoriteAlbumDidChangeNotification"_s, collect = u"collect"_s,
                         album = u"album"_s;
    static const std::vector<Change> table{
        {u"wexo.nimbara.fav.collectfavoriteservice.unfavoritecollect"_s, true, true, lists, From::Parameters,
         u"collectId"_s, collect, u"unfavorite"_s, false},
        {u"wexo.nimbara.fav.collectfavoriteservice.favoritecollect"_s, true, true, lists, From::Parameters,
         u"collectId"_s, collect, u"favorite"_s, true},
        {u"wexo.nimbara.music.list.collectservice.createcollect"_s, true, false, lists, From::Data,
         u"listId"_s, collect, u"create"_s, true},
        {u"wexo.nimbara.music.list.collectservice.updatecollect"_s, true, false, lists, From::Parameters,
         u"listId"_s, collect, u"update"_s, true},
        {u"wexo.nimbara.fav.albumfavoriteservice.unfavoritealbum"_s, false, true, albums, From::Parameters,
         u"albumId"_s, album, u"unfavorite"_s, false},
        {u"wexo.nimbara.fav.albumfavoriteservice.favoritealbum"_s, false, true, albums, From::Parameters,
         u"albumId"_s, album, u"favorite"_s, true},
    };
    return table;
}

void postChange(const QString& api, const QVariantMap& parameters, const QVariantMap& data) {
    auto& center = platform::NotificationCenter::defaultCenter();
    if (api == "wexo.nimbara.music.list.collectservice.addsongs"_L1) {
        if (LQFlag(data.value(u"success"_s)) && parameters.contains(u"listId"_s))
            center.post(u"LQCollectSongsDidChangeNotification"_s, nullptr,
                        {{u"collectId"_s, parameters[u"listId"_s]}});
        return;
    }
    const auto change = std::ranges::find_if(changes(), [&](const Change& candidate) {
        return candidate.prefix ? api.startsWith(candidate.api) : api == candidate.api;
    });
    if (change == changes().end() || (change->mayRefuse && !LQFlag(data.value(u"status"_s))))
        return;
    const QVariant id = (change->idFrom == From::Data ? data : parameters).value(change->idKey);
    if (!id.isValid())
        return;
    const bool named = !change->mayRefuse; // created and updated lists come with a title
    center.post(change->notification, nullptr,
                {{u"id"_s, id},
                 {u"type"_s, change->type},
                 {u"action"_s, change->action},
                 {u"title"_s, named ? parameters.value(u"title"_s).toString() : u""_s},
                 {u"logo"_s, named ? parameters.value(u"logo"_s).toString() : u""_s},
                 {u"favorite"_s, int(change->favorite)}});
}

} // namespace

void LQApiCommand::registerHybridAspectApi(const QString& api) {
    aspectApis().insert(api);
}

void LQApiCommand::unregisterHybridAspectApi(const QString& api) {
    aspectApis().remove(api);
}

void LQApiCommand::exec(PontelWebView& view, const QVariantMap& param) {
    const QString api = param.value(u"api"_s).toString();
    if (api.isEmpty())
        return;
    const QVariantMap parameters =
        QJsonDocument::fromJson(param.value(u"param"_s).toString().toUtf8()).object().toVariantMap();
    const Reply reply = numberedReply(view, param);
    LQHTTPManager::manager().GET(
        api, param.value(u"v"_s, u"1.0"_s).toString(), parameters,
        [=](const QVariant& data) {
            postChange(api, parameters, data.toMap());
            if (aspectApis().contains(api))
                platform::NotificationCenter::defaultCenter().post(api, nullptr, data.toMap());
            reply.responseSuccess(data);
        },
        [=](const LQError& error) { reply.responseFail(error.details.value(u"json"_s)); });
}
