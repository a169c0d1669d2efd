#include "Apis.h"

#include <QRandomGenerator>

// Songs without end.
namespace service {
namespace {

// Other ones each time, among those that everyone may hear.
QJsonArray anySongs(const ApiCall& call, int except = 0) {
    std::vector<int> ids;
    for (const Song& song : songs()) {
        if (song.terms == Terms::Free && song.id != except)
            ids.push_back(song.id);
    }
    std::ranges::shuffle(ids, *QRandomGenerator::global());
    ids.resize(std::min(ids.size(), size_t(std::max(call.integer("limit"), 1))));
    return call.records.songs(ids);
}

} // namespace

void addRadioApis(Apis& apis) {
    apis.add("nimbara.music.radio.getradiosongs", [](const ApiCall& call) {
        return QJsonObject{{"list", anySongs(call)}};
    });
    apis.add("nimbara.recommend.songservice.getroamingsongs", [](const ApiCall& call) {
        return QJsonObject{{"songs", anySongs(call, call.integer("songId"))}};
    });
}

} // namespace service
