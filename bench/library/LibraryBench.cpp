// An import of 5,000 tagged files with covers, beside plain reading of the same
// files' tags and plain copying, and what it leaves of the main thread. Then how long
// it takes to read the list of 10,000 songs, as every start does and every change of it.
// Run it with tests/support/desktop, which gives it a home of its own.

#include "Library/Database/LQDBManager.h"
#include "Library/Database/LQLocalSongDBInterface.h"
#include "Library/Files/LQLocalSongFileManager.h"
#include "Library/LocalMusic/LQLocalSongManager.h"
#include "platform/Paths.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>

#include <attachedpictureframe.h>
#include <fileref.h>
#include <id3v2tag.h>
#include <mpegfile.h>
#include <tag.h>

#include <cstdio>
#include <filesystem>

#include <malloc.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int count = 5000;
constexpr int frames = 200; // five seconds of silence

QStringList makeFiles(const QString& folder) {
    // The literal keeps its zero byte, and the four bytes are padded to a frame of 417. Two
    // hundred of these make 83,400 bytes of sound data in each file.
    const QByteArray frame = "\xff\xfb\x90\x00"_ba.leftJustified(417, '\0');
    // The bytes are no real picture; what counts is their size. With the sound, each file comes to
    // more than 113,000 bytes, and the 5,000 of them to over half a gigabyte.
    const TagLib::ByteVector cover(30'000, 'x');
    QStringList paths;
    for (int i = 0; i < count; ++i) {
        paths << u"%1/%2.mp3"_s.arg(folder).arg(i);
        QFile file(paths.last());
        file.open(QIODevice::WriteOnly);
        file.write(frame.repeated(frames));
        // Closing writes out what QFile still buffers, so that TagLib finds the complete file when
        // it opens the same path.
        file.close();
        // False skips the audio properties, which are not needed for writing tags.
        TagLib::MPEG::File song(paths.last().toUtf8(), false);
        // The file has no tag yet, and true has one created instead of returning null.
        auto* const tag = song.ID3v2Tag(true);
        tag->setTitle(u"歌曲 %1"_s.arg(i).toStdWString());
        // The remainders make songs share artists and albums: 97 artists and 301 albums among the
        // 5,000 songs.
        tag->setArtist(u"歌手 %1"_s.arg(i % 97).toStdWString());
        tag->setAlbum(u"专辑 %1"_s.arg(i % 301).toStdWString());
        auto* const picture = new TagLib::ID3v2::AttachedPictureFrame;
        picture->setPicture(cover);
        // The tag takes ownership of the frame, so it must not be deleted here.
        tag->addFrame(picture);
        song.save();
    }
    return paths;
}

// Measures elapsed time, not processor time. Work that goes on after the function returns is not
// counted, so the import below waits inside its lambda.
double secondsOf(const std::function<void()>& work) {
    QElapsedTimer clock;
    clock.start();
    work();
    return double(clock.nsecsElapsed()) / 1e9;
}

void readTags(const QStringList& paths) {
    size_t letters = 0;
    for (const QString& path : paths) {
        const TagLib::FileRef file(path.toUtf8().constData());
        // Adding up the lengths makes use of the three fields read, and the sum is printed at the
        // end.
        letters += file.tag()->title().size() + file.tag()->artist().size() + file.tag()->album().size();
    }
    std::printf("(%zu letters)\n", letters);
}

void readList() {
    mallopt(M_TRIM_THRESHOLD, 1 << 30); // else most of the time is the system's, for fresh memory
    // Empties the tables first, so that songs of the import in main() do not add to the 10,000. If
    // one cannot be emptied, the list is not measured.
    for (const char* table : {"audio_info", "list_items", "import_songs"})
        if (musicDatabase().execUpdate(u"delete from "_s + QLatin1String(table)).error)
            return;
    const QTemporaryDir folder;
    // Makes a folder below the temporary one the home for the calls that follow, by changing the
    // environment of this process. Later child processes inherit it.
    const auto enter = [&](const QString& home) {
        qputenv("HOME", folder.filePath(home).toUtf8());
        qputenv("XDG_DATA_HOME", folder.filePath(home).toUtf8() + "/data");
        QDir().mkpath(platform::paths::clientApplicationSupport() + u"/DataBase"_s);
        QFile(LQDBManager::dbPath()).open(QIODevice::WriteOnly); // which tells that somebody is at home
    };
    // The home is changed before the music directory is asked for, as the paths of the 10,000
    // songs are built on it.
    enter(u"old"_s);
    const QString music = LQLocalSongFileManager::musicDirectory();
    QDir().mkpath(music);
    LQLocalSongDBInterface::Songs songs;
    for (int i = 0; i < 10'000; ++i) {
        songs << std::make_shared<LQLocalSong>();
        songs.last()->path = u"%1/%2.mp3"_s.arg(music).arg(i);
        songs.last()->albumLogo = u"file://%1/img/%2.mp3.png"_s.arg(music).arg(i);
        // Opening for writing creates an empty file, and the temporary object closes it at once.
        // The list thus names files that exist.
        QFile(songs.last()->path).open(QIODevice::WriteOnly);
    }
    LQLocalSongDBInterface::addImportSongs(songs);
    // Moves what the write-ahead log holds into the database file and empties the log, so that the
    // timed reads do not have to search it as well.
    musicDatabase().execQuery(u"pragma wal_checkpoint(truncate)"_s).resultSet.next();
    // The cases build on one another and must keep their order: the second writes the folder
    // setting, the third removes it and copies the home, and the fourth deletes that copy before
    // renaming the old home.
    const struct {
        const char *what, *home, *steps;
    } cases[] = {{"as it was", "old", ":"},
                 {"with another music folder", "old",
                  "echo 'XDG_MUSIC_DIR=\"$HOME/Songs\"' >$XDG_CONFIG_HOME/user-dirs.dirs"},
                 {"copied", "new", "rm $XDG_CONFIG_HOME/user-dirs.dirs; cp -r old new"},
                 {"renamed", "new", "rm -r new; mv old new"}};
    for (const auto& [what, home, steps] : cases) {
        QProcess::execute(u"sh"_s, {u"-c"_s, u"cd %1; %2"_s.arg(folder.path(), QLatin1String(steps))});
        // The steps have to run before this. It creates the home's folders, and if "new" were
        // already there, cp -r would put the copy inside it instead of making it.
        enter(QLatin1String(home));
        double best = 1;
        // The fastest of 20 reads counts, which leaves out disturbances and anything that only the
        // first read after a change has to do.
        for (int i = 0; i < 20; ++i)
            best = std::min(best, secondsOf([] { LQLocalSongDBInterface::queryLocalSongs(); }));
        std::printf("the list of 10,000 songs, in a home %-26s %4.0f ms\n", what, best * 1000);
    }
}

} // namespace

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    const QTemporaryDir folder;
    const QStringList paths = makeFiles(folder.path());
    readTags(paths); // all of it is in memory from here on
    const double reading = secondsOf([&] { readTags(paths); });

    // The copy lands beside the temporary folder, not in it, so the folder's own cleanup would
    // miss it. It is removed by hand below, outside the timing.
    const double copying = secondsOf(
        [&] { std::filesystem::copy(folder.path().toStdString(), folder.path().toStdString() + "-copy"); });
    QDir(folder.path() + u"-copy"_s).removeRecursively();

    LQLocalSongManager::sharedInstance(); // opens the database, as the client does at its start
    QElapsedTimer turn;
    double longest = 0;
    const double importing = secondsOf([&] {
        bool done = false;
        turn.start();
        LQLocalSongManager::sharedInstance().importAudioFiles(paths, [&](const auto&) { done = true; });
        // Takes the place of the client's event loop until the import reports its end. Pending
        // events are handled and timed as one turn, then the loop sleeps until there are more.
        while (!done) {
            QCoreApplication::processEvents(QEventLoop::AllEvents);
            longest = std::max(longest, double(turn.nsecsElapsed()) / 1e6);
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            // Started again after the wait, so that idle time does not count as a turn.
            turn.start();
        }
    });
    // The last ratio sets the import against both plain jobs: with 1 second for reading, 1 for
    // copying and 3 for importing it is 1.50.
    std::printf("reading tags   %6.0f songs/s\ncopying        %6.0f songs/s\n"
                "importing      %6.0f songs/s, %.2f times as long as both\n"
                "main thread's longest turn: %.0f ms\n",
                count / reading, count / copying, count / importing, importing / (reading + copying),
                longest);
    // Comes last because it empties the song tables and changes the home of the process.
    readList();
}
