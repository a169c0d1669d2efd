#include "Apis.h"

// Finding music by its name.
namespace service {
namespace {

template <class Items, class Record, class Wanted>
QJsonArray select(const Items& items, const Record& record, const Wanted& wanted) {
    QJsonArray selected;
    for (const auto& item : items) {
        if (wanted(item))
            selected.append(record(item));
    }
    return selected;
}

QJsonObject search(const ApiCall& call) {
    const MusicRecords& records = call.records;
    const QString query = call.text("query").trimmed();
    const auto fits = [&](const auto& item) { return text(item.name).contains(query, Qt::CaseInsensitive); };
    const auto songFits = [&](const Song& song) {
        const Album& album = *find(albums(), song.albumId);
        return fits(song) || fits(album) || fits(*find(artists(), album.artistId));
    };
    return {
        {"songs", select(
                      songs(), [&](const Song& song) { return records.song(song); }, songFits)},
        {"albums", select(
                       albums(), [&](const Album& album) { return records.album(album); }, fits)},
        {"artists", select(
                        artists(), [&](const Artist& artist) { return records.artist(artist); }, fits)},
        {"collects", select(
                         editorsLists(), [&](const EditorsList& list) { return records.list(list); }, fits)}};
}

// What the typed text may become.
QJsonObject suggest(const ApiCall& call) {
    const QString typed = call.text("key").trimmed();
    QJsonArray tips;
    if (typed.isEmpty())
        return {{"objectList", tips}};
    tips.append(QJsonObject{{"musicType", "search"}, {"type", "搜索"}, {"tip", typed}});
    const auto add = [&](const auto& items, const char* kind, const char* title, const auto& url,
                         const auto& logo) {
        for (const auto& item : items) {
            if (text(item.name).contains(typed, Qt::CaseInsensitive))
                tips.append(QJsonObject{{"musicType", kind},
                                        {"type", title},
                                        {"tip", text(item.name)},
                                        {"url", url(item)},
                                        {"logo", logo(item)}});
        }
    };
    const auto page = [](const char* name) {
        return [name](const auto& item) { return QString("pelora://%1/%2").arg(name).arg(item.id); };
    };
    add(songs(), "song", "歌曲", page("song"), [](const Song&) { return QString(); });
    add(artists(), "artist", "艺人", page("artist"),
        [&](const Artist& artist) { return call.records.cover(800 + artist.id); });
    add(albums(), "album", "专辑", page("album"),
        [&](const Album& album) { return call.records.cover(album.id); });
    return {{"objectList", tips}};
}

} // namespace

void addSearchApis(Apis& apis) {
    apis.add("nimbara.search.searchservice.search", search);
    apis.add("nimbara.search.searchservice.searchautotips", suggest);
    apis.add("nimbara.search.searchservice.gethotsearchwords", [](const ApiCall&) {
        QJsonArray words;
        for (const char* word : {"雨", "Window", "邮差", "灯", "Tide", "猫", "信"})
            words.append(QJsonObject{{"word", word}});
        return QJsonObject{{"hotWords", words}};
    });
}

} // namespace service
