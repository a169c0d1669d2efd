/*
 * Keeps a radio list filled: when the current position nears the end, it requests songs over HTTP
 * and appends those that aren't still to come. Edits from outside are refused with a toast, so its
 * own changes call the LQSongPlaylist methods by their qualified names. isFetchingNewSongs_ allows
 * one request at a time, and clears_ tells answers from before a clearing apart.
 */
#include "LQRadioPlaylist.h"

#include "Gateway/LQHTTPManager.h"
#include "Widgets/HUD/LQToast.h"

#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

constexpr int batch = 20;
constexpr int fewSongs = 2; // with the current one

void refuse() {
    LQToast::show(u"电台模式不支持列表编辑"_s);
}

} // namespace

// Only follows the position; the constructor below adds the first request.
LQRadioPlaylist::LQRadioPlaylist(const QString& identifier, const QVariantMap& params, WithoutFirstSongs)
    : LQSongPlaylist(identifier, params) {
    followIndex();
}

LQRadioPlaylist::LQRadioPlaylist(const QString& identifier, const QVariantMap& params)
    : LQRadioPlaylist(identifier, params, WithoutFirstSongs()) {
    appendSongsWithCompletion();
}

LQRadioPlaylist::LQRadioPlaylist(LQAudioPlaylist& stored, const QVariantMap& params, WithoutFirstSongs)
    : LQSongPlaylist(stored, params) {
    followIndex();
}

LQRadioPlaylist::LQRadioPlaylist(LQAudioPlaylist& stored, const QVariantMap& params)
    : LQRadioPlaylist(stored, params, WithoutFirstSongs()) {
    // With songs stored, the first request waits until the position nears their end.
    if (!stored.numberOfPlayItems())
        appendSongsWithCompletion();
}

QString LQRadioPlaylist::name() const {
    return params().value(LQRadioNameKey, u"猜你喜欢"_s).toString() + u"电台"_s;
}

void LQRadioPlaylist::followIndex() {
    connect(audioPlaylist().get(), &LQAudioPlaylist::indexChanged, this, [this] {
        // Counts the current song: of 20 items, index 18 leaves 2 and requests more, index 17
        // leaves 3 and doesn't.
        const qint64 left = numberOfItems() - currentIndex();
        if (left > 0 && left <= fewSongs && isPrepared())
            appendSongsWithCompletion();
    });
}

void LQRadioPlaylist::prepare() {
    LQSongPlaylist::prepare();
    if (!numberOfItems())
        appendSongsWithCompletion();
}

void LQRadioPlaylist::appendSongsWithCompletion(std::function<void(bool)> completion) {
    // A call during a running request returns without ever calling its completion.
    if (std::exchange(isFetchingNewSongs_, true))
        return;
    QString api = params().value(LQRadioCustomApiKey).toString();
    if (api.isEmpty())
        api = u"wexo.nimbara.music.radio.getradiosongs"_s;
    QVariantMap request = params().value(LQRadioCustomRequestParamsKey).toMap();
    if (request.isEmpty())
        request = {{u"radioType"_s, params().value(LQRadioTypeKey, 1)},
                   {u"extraId"_s, params().value(LQRadioExtraIdKey, 0)},
                   {u"limit"_s, batch}};
    // Remembers the count of clearings; if it has changed by the time of the answer, neither
    // completion nor signal follows.
    const auto finish = [self = QPointer(this), clears = clears_,
                         completion = std::move(completion)](bool succeeded) {
        if (!self || self->clears_ != clears)
            return;
        // Reset before the completion, which may then request more songs itself.
        self->isFetchingNewSongs_ = false;
        if (completion)
            completion(succeeded);
        if (self)
            emit self->songsFetched(succeeded);
    };
    const auto add = [self = QPointer(this), clears = clears_, finish](const QVariant& data) {
        if (!self || self->clears_ != clears)
            return;
        const QVariantMap answer = data.toMap();
        // The songs come under "list" or, without that, under "songs".
        const QVariant list = answer.value(u"list"_s);
        LQSongs songs;
        for (const QVariant& record : (list.isNull() ? answer.value(u"songs"_s) : list).toList()) {
            const auto song = std::make_shared<LQRemoteSong>(record.toMap());
            if (!self->isStillToCome(song->songId))
                songs << song;
        }
        // The request counts as finished only when the songs have passed through the pipeline.
        self->LQSongPlaylist::addSongs(songs, Tail, [finish](qint64) { finish(true); });
    };
    LQHTTPManager::manager().GET(api, request, add, [finish](const LQError&) { finish(false); });
}

// Added again, the current song would take the songs before it along to the
// beginning of the list's next round.
bool LQRadioPlaylist::isStillToCome(qint64 songId) {
    // With index 5 current, a song found at 3 may be added again, one at 5 or 7 may not.
    const qint64 index = indexOfItemWithSongId(songId);
    return index != notFound && index >= currentIndex();
}

void LQRadioPlaylist::dislikeCurrent() {
    // Held from before the removal, since the request below still needs its identifier.
    const auto song = currentSong();
    if (!song)
        return;
    LQSongPlaylist::removePlayItemWithIndex(currentIndex());
    LQHTTPManager::manager().GET(u"wexo.nimbara.fav.songfavoriteservice.unlikesong"_s,
                                 {{u"songIds"_s, QString::number(song->songId)}}, {});
}

void LQRadioPlaylist::addSongIdArray(const QList<qint64>&, InsertOption, Added) {
    refuse();
}

void LQRadioPlaylist::addAudioIdArray(const QList<qint64>&, InsertOption, Added) {
    refuse();
}

void LQRadioPlaylist::addSongs(const LQSongs&, InsertOption, Added) {
    refuse();
}

void LQRadioPlaylist::movePlayItemFromIndex(qint64, qint64) {
    refuse();
}

void LQRadioPlaylist::removePlayItemWithIndex(qint64) {
    refuse();
}

void LQRadioPlaylist::removePlayItemsWithIndexes(const QList<qint64>&) {
    refuse();
}

// Unlike other edits this is allowed. The flag is reset here because the outdated answer no longer
// does it, and a new request may start at once.
void LQRadioPlaylist::removeAllPlayItems() {
    ++clears_;
    isFetchingNewSongs_ = false;
    LQSongPlaylist::removeAllPlayItems();
}
