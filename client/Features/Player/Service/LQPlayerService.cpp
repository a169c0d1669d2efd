#include "LQPlayerService.h"

#include <QAbstractButton>

LQPlayerService& LQPlayerService::sharedInstance() {
    static LQPlayerService service;
    return service;
}

void LQPlayerService::registerLQShell() {}

void LQPlayerService::playWithSongIds(const QStringList&, const QString&, std::optional<qsizetype>) {}
void LQPlayerService::playWithAudioIds(const QStringList&, const QString&, std::optional<qsizetype>) {}
void LQPlayerService::play() {}
void LQPlayerService::play(qsizetype) {}
void LQPlayerService::playWithSongId(qint64) {}
void LQPlayerService::playWithAudioId(qint64) {}
void LQPlayerService::playWithSong(const std::shared_ptr<LQSong>&) {}
void LQPlayerService::playNext() {}
void LQPlayerService::playPrevious() {}
void LQPlayerService::pause() {}
void LQPlayerService::seek(double) {}

void LQPlayerService::togglePlaying() {
    isPlaying() ? pause() : play();
}

std::shared_ptr<LQSong> LQPlayerService::currentSong() const {
    return {};
}

LQPlayerService::State LQPlayerService::playState() const {
    return Stopped;
}

bool LQPlayerService::isPlaying() const {
    return playState() == Playing;
}

double LQPlayerService::duration() const {
    return 0;
}

double LQPlayerService::playbackTime() const {
    return 0;
}

double LQPlayerService::progress() const {
    return 0;
}

double LQPlayerService::volume() const {
    return 1;
}

void LQPlayerService::setVolume(double) {}

bool LQPlayerService::isMute() const {
    return volume() <= 0;
}

void LQPlayerService::setMute(bool) {}

int LQPlayerService::playQuality() const {
    return 3;
}

bool LQPlayerService::canChangePlayQualityForCurrentSong() const {
    return true;
}

QList<int> LQPlayerService::availableQualitiesForCurrentSong() const {
    return {2, 3, 4};
}

void LQPlayerService::changePlayQuality(int) {}

void LQPlayerService::playOrPause(const QObject* sender) {
    trackPlayOrPause(sender);
    togglePlaying();
}

void LQPlayerService::playPrevious(const QObject*) {
    playPrevious();
}

void LQPlayerService::playNext(const QObject*) {
    playNext();
}

void LQPlayerService::toggleFavorite(const QObject*) {}
void LQPlayerService::trackPlayOrPause(const QObject*) {}
void LQPlayerService::trackFavorite(const QObject*) {}

void LQPlayerService::bindPlayButton(QAbstractButton* button) {
    connect(button, &QAbstractButton::clicked, this, [=, this] { playOrPause(button); });
}

void LQPlayerService::bindPreviousButton(QAbstractButton* button) {
    connect(button, &QAbstractButton::clicked, this, [=, this] { playPrevious(button); });
}

void LQPlayerService::bindNextButton(QAbstractButton* button) {
    connect(button, &QAbstractButton::clicked, this, [=, this] { playNext(button); });
}

void LQPlayerService::bindFavoriteButton(QAbstractButton* button) {
    connect(button, &QAbstractButton::clicked, this, [=, this] { toggleFavorite(button); });
}

QVariantMap LQPlayerService::dictionaryWithSong(const std::shared_ptr<LQSong>&) {
    return {};
}
