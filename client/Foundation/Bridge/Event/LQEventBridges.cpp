/*
 * Ties names of events that pages know to native notifications. Two bridges ignore what the
 * notification carries and build their own payload, while the plain ones pass it on through the
 * base class.
 */
#include "LQEventBridges.h"

#include "Shell/Neighbours.h"

using namespace Qt::StringLiterals;

LQUserChangedEventBridge::LQUserChangedEventBridge()
    : LQBaseEventBridge(u"UserChangedEvent"_s, u"LQUserDidChangeNotification"_s) {}

QVariantMap LQUserChangedEventBridge::payload(const QVariantMap&) const {
    // Read when the event is sent, so pages get the account as it is at that moment. The base
    // class adds "event" to it.
    return LQBaseEventBridge::payload(Neighbours::all().account->source());
}

LQApplicationActiveEventBridge::LQApplicationActiveEventBridge()
    : LQBaseEventBridge(u"AppStateChangedEvent"_s, u"NSApplicationDidBecomeActiveNotification"_s) {}

QVariantMap LQApplicationActiveEventBridge::payload(const QVariantMap&) const {
    return LQBaseEventBridge::payload({{u"active"_s, true}});
}

std::vector<std::unique_ptr<LQBaseEventBridge>> plainEventBridges() {
    std::vector<std::unique_ptr<LQBaseEventBridge>> bridges;
    // Added one by one, since a vector can't take over unique pointers from an initializer list.
    for (const auto& [event, notification] :
         {std::pair{u"SongFavoriteChangedEvent"_s, u"LQFavoriteSongDidChangeNotification"_s},
          std::pair{u"AlbumFavoriteChangedEvent"_s, u"LQFavoriteAlbumDidChangeNotification"_s},
          std::pair{u"CollectFavoriteChangedEvent"_s, u"LQUserCollectDidChangeNotification"_s},
          std::pair{u"CollectSongsChangedEvent"_s, u"LQCollectSongsDidChangeNotification"_s}})
        bridges.push_back(std::make_unique<LQBaseEventBridge>(event, notification));
    return bridges;
}
