#include "LQSongPlaylist.h"

using namespace Qt::StringLiterals;

LQSongPlaylist::LQSongPlaylist(const QString& identifier, const QVariantMap& params)
    : audioPlaylist_(std::make_shared<LQAudioPlaylist>()), params_(params) {
    audioPlaylist_->identifier = identifier;
}

LQSongPlaylist::LQSongPlaylist(LQAudioPlaylist& stored, const QVariantMap& params)
    : LQSongPlaylist(stored.identifier, params) {}

LQSongPlaylist::~LQSongPlaylist() = default;

void LQSongPlaylist::addSongIdArray(const QList<qint64>&, InsertOption, Added callback) {
    if (callback)
        callback(0);
}

void LQSongPlaylist::addAudioIdArray(const QList<qint64>&, InsertOption, Added callback) {
    if (callback)
        callback(0);
}

void LQSongPlaylist::addSongs(const LQSongs&, InsertOption, Added callback) {
    if (callback)
        callback(0);
}

LQSongs LQSongPlaylist::songs() const {
    return {};
}

std::shared_ptr<LQSong> LQSongPlaylist::currentSong() const {
    return nullptr;
}

std::shared_ptr<LQSong> LQSongPlaylist::songWithIndex(qint64) const {
    return nullptr;
}

std::shared_ptr<LQSong> LQSongPlaylist::songWithSongId(qint64) const {
    return nullptr;
}

std::shared_ptr<LQSong> LQSongPlaylist::songWithAudioId(qint64) const {
    return nullptr;
}

qint64 LQSongPlaylist::indexOfItemWithSongId(qint64) const {
    return notFound;
}

qint64 LQSongPlaylist::indexOfItemWithAudioId(qint64) const {
    return notFound;
}

qint64 LQSongPlaylist::indexOfItemWithSong(const std::shared_ptr<LQSong>&) const {
    return notFound;
}

bool LQSongPlaylist::isItemValidAtIndex(qint64) const {
    return false;
}

void LQSongPlaylist::movePlayItemFromIndex(qint64, qint64) {}
void LQSongPlaylist::removePlayItemWithIndex(qint64) {}
void LQSongPlaylist::removePlayItemsWithIndexes(const QList<qint64>&) {}
void LQSongPlaylist::removePlayItemWithSongId(qint64) {}
void LQSongPlaylist::removePlayItemWithAudioId(qint64) {}
void LQSongPlaylist::removePlayItemWithSong(const std::shared_ptr<LQSong>&) {}
void LQSongPlaylist::removePlayItemsWithSongs(const LQSongs&) {}

QString LQSongPlaylist::playModeString() const {
    return LQSongPlaylist::supportedPlayModes()[audioPlaylist_->playMode()];
}

void LQSongPlaylist::setPlayMode(const QString&) {}

QStringList LQSongPlaylist::supportedPlayModes() const {
    return {u"RepeatAll"_s, u"RepeatOne"_s, u"Random"_s};
}

void LQSongPlaylist::prepare() {}
void LQSongPlaylist::rePrepare(bool) {}
void LQSongPlaylist::whenPrepared(std::function<void()>) {}
