#include "LQRemoteSongDataCenter.h"

#include "Statistics/LQStatistics.h"

using namespace Qt::StringLiterals;

LQRemoteSongDataCenter& LQRemoteSongDataCenter::sharedInstance() {
    static LQRemoteSongDataCenter center(
        [](const QVariantMap& parameters, const auto& success, const auto& failure) {
            LQHTTPManager::manager().GET(u"wexo.nimbara.music.songservice.getsongs"_s, parameters, success,
                                         failure);
        });
    return center;
}

LQRemoteSongDataCenter::LQRemoteSongDataCenter(Gateway gateway) : gateway_(std::move(gateway)) {
    songCache_.setCountLimit(2000);
}

void LQRemoteSongDataCenter::songById(qint64 songId, bool ignoreCache, const SongCallback& callback) {
    if (!callback)
        return;
    if (songId == 0)
        return callback(nullptr);
    if (const Song song = ignoreCache ? nullptr : cachedSong(songId))
        return callback(song);
    fetch({songId}, songId, [=](const QList<Song>& songs) {
        const Song song = songs.value(0);
        callback(song && song->songId == songId ? song : nullptr);
    });
}

// Gathers the answers to one call.
struct LQRemoteSongDataCenter::Batch {
    QHash<qint64, Song> found;
    qsizetype outstanding = 0;
};

void LQRemoteSongDataCenter::songByIdArray(const QList<qint64>& songIds, bool ignoreCache,
                                           const SongsCallback& callback) {
    if (!callback || songIds.isEmpty())
        return;
    const auto batch = std::make_shared<Batch>();
    QList<qint64> missing;
    for (const qint64 id : songIds) {
        if (const Song song = ignoreCache ? nullptr : cachedSong(id))
            batch->found.insert(id, song);
        else if (ignoreCache || id > 0)
            missing << id;
    }
    if (missing.isEmpty())
        return callback(batch->found);

    constexpr qsizetype mostInARequest = 100; // more, the service refuses
    batch->outstanding = (missing.size() + mostInARequest - 1) / mostInARequest;
    for (qsizetype first = 0; first < missing.size(); first += mostInARequest) {
        const QList<qint64> slice = missing.mid(first, mostInARequest);
        QStringList tracked;
        for (const qint64 id : slice)
            tracked << QString::number(id);
        fetch(slice, tracked.join(u','), [=](const QList<Song>& songs) {
            for (const Song& song : songs)
                batch->found.insert(song->songId, song);
            if (--batch->outstanding == 0)
                callback(batch->found);
        });
    }
}

// `answer` gets an empty list when the request fails.
void LQRemoteSongDataCenter::fetch(const QList<qint64>& songIds, const QVariant& tracked,
                                   const std::function<void(const QList<Song>&)>& answer) {
    LQTrackLog(u"getsongs"_s, {{u"ids"_s, tracked}});
    const QVariantMap parameters{{u"songIds"_s, QVariantList(songIds.begin(), songIds.end())}};
    const auto received = [=, this, generation = generation_](const QVariant& data) {
        QList<Song> songs;
        for (const QVariant& record : data.toMap().value(u"songs"_s).toList())
            songs << std::make_shared<LQRemoteSong>(record.toMap());
        if (generation == generation_)
            remember(songs);
        answer(songs);
    };
    gateway_(parameters, received, [=, this, generation = generation_](const LQError&) {
        if (generation == generation_)
            answer({});
        else
            fetch(songIds, tracked, answer); // it may have been refused to the user before
    });
}

LQRemoteSongDataCenter::Song LQRemoteSongDataCenter::cachedSong(qint64 songId) {
    return songCache_.objectForKey(QString::number(songId)).value<Song>();
}

void LQRemoteSongDataCenter::storeSongs(QList<Song> songs) {
    songs.removeIf([](const Song& song) {
        const bool hasAddress = std::ranges::any_of(
            song->listenFiles, [](const LQSongListenFile& file) { return !file.listenFile.isNull(); });
        return !hasAddress || song->variants().isEmpty();
    });
    remember(songs);
}

void LQRemoteSongDataCenter::remember(const QList<Song>& songs) {
    for (const Song& song : songs)
        songCache_.setObject(QVariant::fromValue(song), QString::number(song->songId));
}

void LQRemoteSongDataCenter::clearCacheById(qint64 songId) {
    songCache_.removeObjectForKey(QString::number(songId));
}

void LQRemoteSongDataCenter::clearCache() {
    ++generation_;
    songCache_.removeAllObjects();
}
