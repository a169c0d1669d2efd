#include "LQLocalSongFileManager.h"

#include "Base/Core/LQLogFactory.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Base/Utils/LQStringUtils.h"
#include "FileIcon.h"
#include "ImageFolder.h"
#include "LQTagLibWrapper.h"
#include "platform/Paths.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <QDateTime>
#include <QDirIterator>

#include <cstdio>
#include <filesystem>

using namespace Qt::StringLiterals;

namespace {

const QString flag = u"LQLocalMusic"_s;

// "song (1).mp3" for " (1)", with as much of the name as file systems take.
QString withNumber(const QFileInfo& file, const QString& number) {
    const QString end = u"%1.%2"_s.arg(number, file.suffix());
    return LQStringUtils::cutToBytes(file.completeBaseName(), 255 - int(end.toUtf8().size())) + end;
}

// "song.mp3", "song (1).mp3", "song (2).mp3" ...
QString candidate(const QString& source, int number) {
    const QFileInfo file(source);
    const QString name = number == 0 ? file.fileName() : withNumber(file, u" (%1)"_s.arg(number));
    return LQLocalSongFileManager::musicDirectory() + u'/' + name;
}

} // namespace

QString LQLocalSongFileManager::musicDirectory() {
    return platform::paths::music() + u"/Pelora音乐"_s;
}

const QStringList& LQLocalSongFileManager::allowedFileTypes() {
    static const QStringList types{u"mp3"_s, u"wav"_s, u"flac"_s, u"aac"_s,
                                   u"amr"_s, u"ape"_s, u"m4a"_s,  u"wma"_s};
    return types;
}

bool LQLocalSongFileManager::isAllowed(const QString& path) {
    return allowedFileTypes().contains(QFileInfo(path).suffix().toLower());
}

bool LQLocalSongFileManager::isGone(const QString& path) {
    return !QFile::exists(path) && QFile::exists(QFileInfo(path).path());
}

QString LQLocalSongFileManager::placeInCopy(const QString& path, const QString& folder,
                                            const QStringList& marks) {
    for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf(u'/', end - 1))
        for (const QString& mark : marks)
            if (QFile::exists(path.left(end) + mark))
                return folder + path.mid(end);
    return path;
}

QStringList LQLocalSongFileManager::audioFilesIn(const QString& folder, bool recursive) {
    QStringList files;
    QDirIterator iterator(folder, QDir::Files,
                          recursive ? QDirIterator::Subdirectories : QDirIterator::NoIteratorFlags);
    while (iterator.hasNext())
        if (const QString file = iterator.next(); isAllowed(file))
            files << file;
    files.sort(); // folders have no order of their own here
    return files;
}

QByteArray LQLocalSongFileManager::readAudioFile(const QString& path, LQLocalSong& song) {
    LQTagLibWrapper tags(path);
    tags.readFile();
    const auto or_ = [](const QString& text, const QString& otherwise) {
        const QString line = text.simplified(); // whatever breaks it: lists show one
        return line.isEmpty() ? otherwise : line;
    };
    song.songName = or_(tags.texts.title, QFileInfo(path).completeBaseName());
    song.artistName = song.singers = or_(tags.texts.artist, u"未知艺人"_s);
    song.albumName = or_(tags.texts.album, u"未知专辑"_s);
    song.length = tags.length();
    if (song.length == 0 || tags.isLengthWrong())
        if (const quint64 counted = countedLength(path))
            song.length = counted;
    return tags.picture();
}

quint64 LQLocalSongFileManager::countedLength(const QString& path) {
    const auto [value, timescale] = tonvale::soundLength(QFile::encodeName(path).toStdString());
    return quint64(value / timescale);
}

LQLocalSongFileManager::Place LQLocalSongFileManager::placeFor(const QString& source, TakenPlaces& taken) {
    if (!QFile::exists(source))
        return {};
    for (int number = 0;; ++number) {
        const QString path = candidate(source, number);
        const auto [there, content] =
            QFile::exists(path) ? std::pair(path, path) : taken.value(path.toCaseFolded());
        if (there.isNull()) {
            taken.insert(path.toCaseFolded(), {path, source});
            return {path};
        }
        if (content == source || isSameContent(source, content))
            return {there, true};
    }
}

QString LQLocalSongFileManager::placeFor(const QString& source, qint64 songId,
                                         const std::function<bool(const QString&)>& isOwn) {
    QString path = candidate(source, 0);
    const QString id = u" (%1)"_s.arg(songId);
    for (int number = 0; path != source && QFile::exists(path) && !isOwn(path); ++number)
        path = musicDirectory() + u'/' +
               withNumber(QFileInfo(source), number > 0 ? id + u" (%1)"_s.arg(number) : id);
    return path;
}

bool LQLocalSongFileManager::isSameContent(const QString& one, const QString& other) {
    QFile a(one), b(other);
    if (a.size() != b.size() || !a.open(QIODevice::ReadOnly) || !b.open(QIODevice::ReadOnly))
        return false;
    constexpr qint64 piece = 1 << 20;
    while (!a.atEnd())
        if (a.read(piece) != b.read(piece))
            return false;
    return a.error() == QFile::NoError && b.error() == QFile::NoError;
}

bool LQLocalSongFileManager::copyIn(const QString& source, const QString& place, int slot, CopyEnd end) {
    if (source == place)
        return true;
    const std::string fresh =
        QFile::encodeName(u"%1/.importing%2"_s.arg(musicDirectory()).arg(slot)).toStdString();
    std::error_code error = copyFile(QFile::encodeName(source).toStdString(), fresh, end);
    if (!error)
        std::filesystem::rename(fresh, QFile::encodeName(place).toStdString(), error);
    if (!error) {
        if (end == CopyEnd::OnDisk) // the source may be on another one
            flushToDisk(QFile::encodeName(musicDirectory()).toStdString());
        return true;
    }
    std::remove(fresh.c_str());
    LQLog(flag, u"文件Copy操作失败 , error :"_s + QString::fromStdString(error.message()));
    return false;
}

void LQLocalSongFileManager::storePicture(LQLocalSong& song, const QByteArray& picture,
                                          const QString& source) {
    const QString folder = ImageFolder::path();
    const QString path = folder + u'/' + FileIcon::nameFor(song.path);
    const auto store = [&](const QString& target, const std::function<bool(QFile&)>& write) {
        QFile file(target);
        if (!QDir().mkpath(folder) || !file.open(QIODevice::WriteOnly) || !write(file) || !file.flush())
            return file.remove(), false;
        QUrl address = QUrl::fromLocalFile(target);
        // Pictures are remembered by address, and a song may come again with another one.
        address.setQuery(QString::number(QDateTime::currentMSecsSinceEpoch()));
        song.albumLogo = address.toString(QUrl::FullyEncoded);
        return true;
    };
    song.albumLogo = LQServiceSettings::defaultPicture().toString();
    if (!picture.isEmpty())
        store(path + u".png"_s, [&](QFile& file) { return file.write(picture) == picture.size(); });
    else if (const QImage icon = FileIcon::read(source); !icon.isNull())
        store(path + u".jpg"_s, [&](QFile& file) { return icon.save(&file, "JPEG"); });
}

bool LQLocalSongFileManager::deleteSongFile(const LQLocalSong& song) {
    if (const QUrl picture(song.albumLogo); picture.isLocalFile())
        if (const QString file = ImageFolder::fileOf(picture); !file.isNull())
            QFile::remove(file);
    return LQTagLibWrapper::removeFile(song.path);
}
