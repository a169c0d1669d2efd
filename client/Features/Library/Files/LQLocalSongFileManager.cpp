#include "LQLocalSongFileManager.h"

#include "Base/Core/LQLogFactory.h"
#include "Base/Environment/LQServiceSettings.h"
#include "FileIcon.h"
#include "ImageFolder.h"
#include "LQTagLibWrapper.h"
#include "platform/Paths.h"

#include <QDirIterator>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

const QString flag = u"LQLocalMusic"_s;

bool isSameContent(const QString& one, const QString& other) {
    QFile a(one), b(other);
    if (a.size() != b.size() || !a.open(QIODevice::ReadOnly) || !b.open(QIODevice::ReadOnly))
        return false;
    constexpr qint64 piece = 1 << 20;
    while (!a.atEnd())
        if (a.read(piece) != b.read(piece))
            return false;
    return a.error() == QFile::NoError && b.error() == QFile::NoError;
}

// "song.mp3", "song (1).mp3", "song (2).mp3" ...
QString candidate(const QString& source, int number) {
    const QFileInfo file(source);
    const QString name =
        number == 0 ? file.fileName()
                    : u"%1 (%2).%3"_s.arg(file.completeBaseName(), QString::number(number), file.suffix());
    return LQLocalSongFileManager::musicDirectory() + u'/' + name;
}

bool copy(const QString& source, const QString& target) {
    QFile file(source);
    const bool copied = QDir().mkpath(LQLocalSongFileManager::musicDirectory()) && file.copy(target);
    if (!copied)
        LQLog(flag, u"文件Copy操作失败 , error :"_s + file.errorString());
    return copied;
}

// As a whole, so that the old file stays when the disk is full.
bool replace(const QString& source, const QString& target) {
    const QFileInfo place(target);
    const QString fresh = u"%1/.%2"_s.arg(place.path(), place.fileName());
    QFile::remove(fresh);
    if (copy(source, fresh) && std::rename(QFile::encodeName(fresh), QFile::encodeName(target)) == 0)
        return true;
    QFile::remove(fresh);
    return false;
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
    return allowedFileTypes().contains(QFileInfo(path).suffix());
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

LQLocalSongFileManager::AudioFile LQLocalSongFileManager::readAudioFile(const QString& path) {
    LQTagLibWrapper tags(path);
    tags.readFile();
    const auto or_ = [](const QString& text, const QString& otherwise) {
        return text.isEmpty() ? otherwise : text;
    };
    auto song = std::make_shared<LQLocalSong>();
    song->path = path;
    song->songName = or_(tags.texts.title, QFileInfo(path).fileName().section(u'.', 0, 0));
    song->artistName = song->singers = or_(tags.texts.artist, u"未知艺人"_s);
    song->albumName = or_(tags.texts.album, u"未知专辑"_s);
    song->length = tags.length();
    return {song, tags.picture()};
}

QString LQLocalSongFileManager::find(const QString& source) {
    for (int number = 0;; ++number) {
        const QString path = candidate(source, number);
        if (path == source)
            return path;
        if (!QFile::exists(path))
            return {};
        if (isSameContent(source, path))
            return path;
    }
}

LQLocalSongFileManager::Place LQLocalSongFileManager::copyIn(const QString& source) {
    if (!QFile::exists(source))
        return {};
    if (const QString there = find(source); !there.isNull())
        return {there, true};
    int number = 0;
    while (QFile::exists(candidate(source, number)))
        ++number;
    const QString target = candidate(source, number);
    return copy(source, target) ? Place{target} : Place{};
}

LQLocalSongFileManager::Place
LQLocalSongFileManager::copyIn(const QString& source, qint64 songId,
                               const std::function<bool(const QString&)>& isOwn) {
    QString target = candidate(source, 0);
    if (target == source)
        return {target, true};
    const QFileInfo file(source);
    const QString name =
        u"%1/%2 (%3)"_s.arg(musicDirectory(), file.completeBaseName(), QString::number(songId));
    for (int number = 0; QFile::exists(target) && !isOwn(target); ++number)
        target = name + (number > 0 ? u" (%1)."_s.arg(number) : u"."_s) + file.suffix();
    return replace(source, target) ? Place{target} : Place{};
}

void LQLocalSongFileManager::storePicture(LQLocalSong& song, const QByteArray& picture,
                                          const QString& source) {
    const QString folder = ImageFolder::path();
    const QString path = folder + u'/' + QFileInfo(song.path).fileName();
    const auto store = [&](const QString& target, const std::function<bool(QFile&)>& write) {
        QFile file(target);
        if (!QDir().mkpath(folder) || !file.open(QIODevice::WriteOnly) || !write(file) || !file.flush())
            return file.remove(), false;
        song.albumLogo = QUrl::fromLocalFile(target).toString(QUrl::FullyEncoded);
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
    FileIcon::set(song.path, {});
    return QFile::remove(song.path);
}
