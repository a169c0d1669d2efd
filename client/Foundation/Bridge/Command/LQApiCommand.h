#pragma once

#include "LQHybridCommand.h"

// Calls the service's gateway for a page: api, v, param (a JSON object). The
// client hears of favourites and song lists that pages change this way:
// "LQUserCollectDidChangeNotification" and "LQFavoriteAlbumDidChangeNotification"
// with id, type, action, title, logo, favorite;
// "LQCollectSongsDidChangeNotification" with collectId.
class LQApiCommand : public LQBaseHybridCommand {
public:
    void exec(PontelWebView& view, const QVariantMap& param) override;

    // What a page gets from this API is also posted as a notification of the API's name.
    static void registerHybridAspectApi(const QString& api);
    static void unregisterHybridAspectApi(const QString& api);
};
