#include "FaultyDisk.h"
#include "Library/Database/LQDBManager.h"
#include "Library/Database/LQLocalSongDBInterface.h"
#include "Library/Files/FileIcon.h"
#include "Library/Files/ImageFolder.h"
#include "Library/Files/LQAudioTagUtil.h"
#include "Library/Files/LQLocalSongEncryptor.h"
#include "Library/Files/LQLocalSongFileManager.h"
#include "Library/Files/LQSongCacheManager.h"
#include "Library/Files/LQTagLibWrapper.h"
#include "Library/LocalMusic/LQITunesMusicManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "SampleFiles.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQShell.h"
#include "Song/LQRemoteSong.h"
#include "Widgets/Button/LQButton.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/NotificationCenter.h"
#include "platform/Paths.h"
#include "platform/UserDefaults.h"

#include <QApplication>
#include <QDir>
#include <QEventLoop>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>

#include <thread>

#include <sys/resource.h>

using namespace testing;
using namespace std::chrono_literals;

namespace {

QString sound(const char* name, double seconds = 2, const std::string& arguments = "") {
    return QString::fromStdString(test::soundFile(name, arguments, seconds));
}

// What the listener is told.
QStringList toasts;

class ToastCommand : public LQFunctionRouteCommand {
public:
    ToastCommand()
        : LQFunctionRouteCommand("lqcommand", {{"system/toast", [](const QVariantMap& param) {
                                                    toasts << param["message"].toString();
                                                }}}) {}
};

struct LocalMusicTest : Test {
    QTemporaryDir folder;
    QObject observer;
    QList<QVariantMap> announced;
    LQLocalSongManager& manager = LQLocalSongManager::sharedInstance();

    static void SetUpTestSuite() { LQCommandManager::sharedInstance().registerCommands<ToastCommand>(); }

    LocalMusicTest() {
        manager.deleteAudioWithSongs(manager.localSongs());
        QDir(LQLocalSongFileManager::musicDirectory()).removeRecursively();
        platform::NotificationCenter::defaultCenter().addObserver(
            &observer, LQLocalMusicAudioCountChangedNotification,
            [this](const auto& notification) { announced << notification.userInfo; });
    }

    QString place(const QString& source, const QString& name) const {
        const QString path = folder.filePath(name);
        QDir().mkpath(QFileInfo(path).path());
        QFile::remove(path);
        EXPECT_TRUE(QFile::copy(source, path));
        return path;
    }

    // What the completion gets, and what was announced as new.
    struct Result {
        LQLocalSongManager::Songs songs;
        qsizetype added = 0;
    };
    Result import(const QStringList& paths) {
        announced.clear();
        toasts.clear();
        LQLocalSongManager::Songs songs;
        manager.importAudioFiles(paths, [&](const auto& imported) { songs = imported; });
        EXPECT_TRUE(QTest::qWaitFor([] { return !toasts.isEmpty(); }, 10'000)) << "says how it has ended";
        return {songs, announced.isEmpty() ? 0 : announced[0]["songs"].toList().size()};
    }
    // An import under way, whose window comes once it takes its time.
    static void cancelImport() {
        const auto held = musicDatabase().inTransaction([](UlvoDB&, bool&) { // nothing is stored meanwhile
            const auto window = [] { return QApplication::activeModalWidget(); };
            ASSERT_TRUE(QTest::qWaitFor([&] { return window() && files().size() > 1; }, 10'000));
            window()->findChild<LQButton*>()->click();
        });
        EXPECT_FALSE(held.error);
        EXPECT_TRUE(QTest::qWaitFor([] { return !QApplication::activeModalWidget(); }, 10'000));
    }
    static QStringList files(const QString& subfolder = {}) {
        return QDir(LQLocalSongFileManager::musicDirectory() + '/' + subfolder)
            .entryList(QDir::Files | QDir::Hidden);
    }
    // Where the listener is at home, with the client's data in it.
    struct Home {
        explicit Home(const QString& path) { enter(path); }
        ~Home() {
            for (const auto& [name, value] : before)
                qputenv(name, value);
        }
        static void enter(const QString& path) {
            qputenv("HOME", path.toUtf8());
            qputenv("XDG_CONFIG_HOME", path.toUtf8() + "/config");
            qputenv("XDG_DATA_HOME", path.toUtf8() + "/data");
            for (const QString& folder :
                 {platform::paths::clientApplicationSupport(), platform::paths::preferences()})
                QDir().mkpath(folder);
        }
        const std::pair<const char*, QByteArray> before[3] = {{"HOME", qgetenv("HOME")},
                                                              {"XDG_CONFIG_HOME", qgetenv("XDG_CONFIG_HOME")},
                                                              {"XDG_DATA_HOME", qgetenv("XDG_DATA_HOME")}};
    };
    static std::shared_ptr<LQRemoteSong> remoteSong(qint64 songId, bool offline = false) {
        return std::make_shared<LQRemoteSong>(
            QVariantMap{{"songId", songId}, {"songName", "Seven"}, {"offline", offline}});
    }
    static LQLocalSongManager::Song download(qint64 songId, const QString& file) {
        EXPECT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(songId), file));
        return LQLocalMusic::localSongBySongId(songId);
    }
    // By its tags.
    static bool changes(const QString& path, const QString& source) {
        return QTest::qWaitFor([&] { return !LQLocalSongFileManager::isSameContent(path, source); }, 10'000);
    }
};

} // namespace

TEST_F(LocalMusicTest, TwoRecordingsOfOneNameAreTwoSongs) {
    const QString first = place(sound("one.mp3"), "X/01.mp3"),
                  second = place(sound("two.mp3", 3), "Y/01.mp3");
    const auto result = import({first, second});
    ASSERT_EQ(result.songs.size(), 2);
    EXPECT_EQ(result.added, 2);
    EXPECT_EQ(result.songs[0]->songName, "01");
    EXPECT_EQ(result.songs[0]->artistName, "未知艺人");
    EXPECT_EQ(files(), QStringList({"01 (1).mp3", "01.mp3"}));
    ASSERT_EQ(manager.localSongs().size(), 2);
    EXPECT_EQ(manager.localSongs()[0], result.songs[0]) << "the files' order";

    const auto again = import({second, second});
    ASSERT_EQ(again.songs.size(), 2);
    EXPECT_EQ(again.songs[0], result.songs[1]);
    EXPECT_EQ(again.added, 0);
    EXPECT_EQ(manager.localSongs().size(), 2);
}

TEST_F(LocalMusicTest, NamesThatDifferInCaseOnlyAreNoneTwiceOnAnyDisk) {
    const QString one = sound("one.mp3"), two = sound("two.mp3", 3);
    const auto songs =
        import({place(one, "X/ΦΩΣ.mp3"), place(two, "Y/Φως.mp3"), place(one, "Z/φως.mp3")}).songs;
    ASSERT_EQ(songs.size(), 3);
    EXPECT_EQ(songs[0], songs[2]) << "the same recording";
    EXPECT_EQ(files(), QStringList({"Φως (1).mp3", "φως.mp3"}));
}

TEST_F(LocalMusicTest, TakesOnlySoundFilesAndTheirCovers) {
    const QString cover = folder.filePath("cover.png");
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(cover));
    const QString song = place(sound("covered.mp3", 2,
                                     "-i " + cover.toStdString() +
                                         " -map 0 -map 1 -c:v copy -disposition:v attached_pic "
                                         "-metadata 'title=Deep\n Red' -metadata album=Colours"),
                               "Love.Story.MP3");
    const auto result = import({cover, place(song, "Song.mp3.part"), place(song, "README"), song});
    ASSERT_EQ(result.songs.size(), 1);
    EXPECT_EQ(result.songs[0]->songName, "Deep Red");
    EXPECT_EQ(result.songs[0]->albumName, "Colours");
    EXPECT_EQ(result.songs[0]->length, 2u);
    const QUrl logo(result.songs[0]->albumLogo);
    EXPECT_EQ(ImageFolder::fileOf(logo), ImageFolder::path() + "/Love.Story.MP3.png");
    EXPECT_EQ(test::readFile(logo.toLocalFile().toStdString()), test::readFile(cover.toStdString()));

    manager.deleteAudioWithSongs(result.songs);
    EXPECT_TRUE(result.songs[0]->isRemoved);
    EXPECT_EQ(files() + files("img"), QStringList());
    EXPECT_EQ(announced.last()["operation"], "remove");
    EXPECT_NE(import({song}).songs.at(0)->albumLogo, result.songs[0]->albumLogo)
        << "it may have another cover now, and the old one is still known by its address";
}

TEST_F(LocalMusicTest, KnowsTheLengthOfSongsWithoutTags) {
    const auto songs = import({place(sound("long.aac", 5, "-c:a aac"), "a.aac")}).songs;
    ASSERT_EQ(songs.size(), 1);
    EXPECT_EQ(songs[0]->length, 5u);

    // One that came in without it learns it with the next start.
    ASSERT_TRUE(LQLocalSongDBInterface::setImportSongLength(*songs[0], 0));
    songs[0]->length = 0;
    manager.setup();
    EXPECT_TRUE(QTest::qWaitFor([&] { return songs[0]->length == 5; }, 10'000));
    EXPECT_EQ(LQLocalSongDBInterface::queryLocalSongs()[0]->length, 5u);
}

TEST_F(LocalMusicTest, CountsTheFramesWhereTheFirstMisleads) {
    const QString silentAtFirst =
        sound("varying.mp3", 20, "-af \"volume=0:enable='lt(t,1)'\" -q:a 4 -write_xing 0");
    const auto songs = import({place(silentAtFirst, "a.mp3")}).songs;
    ASSERT_EQ(songs.size(), 1);
    EXPECT_EQ(songs[0]->length, 20u);
}

TEST_F(LocalMusicTest, AFullDiskLeavesNeitherRowNorFile) {
    const QString song = place(sound("long.wav", 5), "a.wav");
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, SIG_IGN);
    const rlimit full{400'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const auto result = import({song});
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_TRUE(result.songs.isEmpty());
    EXPECT_EQ(files(), QStringList());
    EXPECT_TRUE(manager.localSongs().isEmpty());
    EXPECT_EQ(import({song}).songs.size(), 1);
}

TEST_F(LocalMusicTest, SaysWhatDidNotComeIn) {
    const QString song = place(sound("one.mp3"), "a.mp3");
    const std::pair<QStringList, QString> cases[] = {
        {{song}, "成功导入1首歌曲"},
        {{song, folder.filePath("missing.mp3")}, "成功导入1首歌曲，1首导入失败"},
        {{folder.filePath("missing.mp3")}, "1首导入失败"},
        {{folder.filePath("song.ogg")}, "不支持导入该类型"}};
    for (const auto& [paths, message] : cases) {
        import(paths);
        EXPECT_EQ(toasts, QStringList(message));
    }
}

TEST_F(LocalMusicTest, SongsCanBeDeletedOnAFullDisk) {
    const auto songs = import({place(sound("one.mp3"), "a.mp3")}).songs;
    ASSERT_EQ(songs.size(), 1);
    const qint64 log = QFileInfo(LQDBManager::dbPath() + "-wal").size();
    ASSERT_GT(log, 0);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, SIG_IGN);
    const rlimit full{rlim_t(std::max(log, QFileInfo(LQDBManager::dbPath()).size())), before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    manager.deleteAudioWithSongs(songs);
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(files(), QStringList());
    EXPECT_TRUE(manager.localSongs().isEmpty());
}

TEST_F(LocalMusicTest, ADeletedSongLeavesTheRoomThatTheDatabaseNeedsForIt) {
    const auto songs = import({place(sound("one.mp3"), "a.mp3"), place(sound("two.mp3", 3), "b.mp3")}).songs;
    ASSERT_EQ(songs.size(), 2);
    FaultyDisk::fillUpAfter(0, songs[0]->path.toStdString());
    manager.deleteAudioWithSongs(songs);
    FaultyDisk::empty();
    EXPECT_EQ(files(), QStringList());
    EXPECT_TRUE(manager.localSongs().isEmpty());
}

TEST_F(LocalMusicTest, ASongThatTheDatabaseCannotForgetKeepsItsFile) {
    const auto songs = import({place(sound("one.mp3"), "a.mp3")}).songs;
    ASSERT_FALSE(musicDatabase()
                     .execUpdate("create trigger stays before delete on list_items "
                                 "begin select raise(abort, 'stays'); end")
                     .error);
    manager.deleteAudioWithSongs(songs);
    ASSERT_FALSE(musicDatabase().execUpdate("drop trigger stays").error);
    EXPECT_EQ(files(), QStringList("a.mp3"));
    EXPECT_EQ(manager.localSongs().size(), 1);
}

TEST_F(LocalMusicTest, AFileThatHasGoneComesBack) {
    const QString first = place(sound("one.mp3"), "a.mp3"), other = place(sound("two.mp3", 3), "other/a.mp3");
    auto songs = import({first}).songs;
    for (const QString& source : {first, other}) {
        ASSERT_EQ(songs.size(), 1);
        ASSERT_TRUE(QFile::remove(songs[0]->path));
        songs = import({source}).songs;
        EXPECT_EQ(files(), QStringList("a.mp3"));
        EXPECT_EQ(manager.localSongs(), songs);
    }
    ASSERT_TRUE(QFile::remove(songs[0]->path));
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(7), first));
    EXPECT_EQ(manager.localSongs(), LQLocalSongManager::Songs{manager.localSongBySongId(7)});
}

TEST_F(LocalMusicTest, SongsThatAreJustBeingDeletedCanBeImportedAgain) {
    QStringList paths;
    for (int i = 0; i < 200; ++i)
        paths << place(sound("one.mp3"), QString::number(i) + ".mp3");
    const auto songs = import(paths).songs;
    ASSERT_EQ(songs.size(), paths.size());
    QStringList ids;
    for (const auto& song : songs)
        ids << QString::number(song->audioId);
    LQLocalMusic::registerLQShell();
    LQShell::sharedInstance().exec("lqhybrid://localMusic/delete", {{"ids", ids.join(',')}});
    EXPECT_EQ(import(paths).songs.size(), paths.size());
    EXPECT_EQ(files().size(), paths.size());
    EXPECT_EQ(manager.localSongs().size(), paths.size());
}

TEST_F(LocalMusicTest, NamesStayRecognisableAndFit) {
    const QString longName = QString(83, u'夜') + ".mp3"; // 253 bytes
    const QStringList paths{place(sound("one.mp3"), "01. 夜曲.mp3"), place(sound("one.mp3"), longName),
                            place(sound("two.mp3", 3), "other/" + longName)};
    const auto songs = import(paths).songs;
    ASSERT_EQ(songs.size(), 3);
    EXPECT_EQ(songs[0]->songName, "01. 夜曲");
    EXPECT_EQ(QFileInfo(songs[1]->path).fileName(), QString(82, u'夜') + " (1).mp3");
}

TEST_F(LocalMusicTest, CancellingKeepsWhatIsInAlready) {
    QStringList paths;
    for (int i = 0; i < 200; ++i)
        paths << place(sound("one.mp3"), QString("%1.mp3").arg(i));
    bool completed = false;
    manager.importAudioFiles(paths, [&](const auto& songs) {
        completed = true;
        EXPECT_EQ(songs.size(), manager.localSongs().size());
    });
    EXPECT_FALSE(QApplication::activeModalWidget()) << "a few songs are in before anybody could read it";
    cancelImport();
    ASSERT_TRUE(QTest::qWaitFor([&] { return completed; }, 10'000));
    EXPECT_LT(manager.localSongs().size(), paths.size());
    ASSERT_EQ(announced.size(), 1);
    EXPECT_EQ(announced[0]["songs"].toList().size(), manager.localSongs().size());
}

TEST_F(LocalMusicTest, CancellingAnImportLeavesTheSearchAlone) {
    QDir().mkpath(LQLocalSongFileManager::musicDirectory());
    constexpr int count = 300;
    for (int i = 0; i < count; ++i)
        ASSERT_TRUE(QFile::copy(sound("one.mp3"),
                                QString("%1/%2.mp3").arg(LQLocalSongFileManager::musicDirectory()).arg(i)));
    bool completed = false;
    manager.scanDiskRecovery({}, [&] { completed = true; });
    manager.importAudioFiles({place(sound("two.mp3", 3), "b.mp3")});
    cancelImport();
    ASSERT_TRUE(QTest::qWaitFor([&] { return completed; }, 20'000));
    EXPECT_GE(manager.localSongs().size(), count);
}

TEST_F(LocalMusicTest, ARenamedHomeHasItsSongsAndACopyLeavesTheOriginalItsFiles) {
    const QString cover = folder.filePath("cover.png");
    ASSERT_TRUE(QImage(8, 8, QImage::Format_RGB32).save(cover));
    const QString covered =
        place(sound("covered.mp3", 2,
                    "-i " + cover.toStdString() + " -map 0 -map 1 -c:v copy -disposition:v attached_pic"),
              "a.mp3");
    const struct {
        const char *what, *steps, *home = "new", *data = nullptr;
    } cases[] = {
        {"renamed", "mv old new"},
        {"copied", "cp -r old new"},
        {"copied into itself", "cp -r old new; mv new old", "old/new"},
        {"copied, with new tags since", "cp -r old new; truncate -s +9 new/Music/*/a.mp3"},
        {"copied, and the original got new tags", "cp -r old new; truncate -s +9 old/Music/*/a.mp3"},
        {"copied without the song", "cp -r old new; rm new/Music/*/a.mp3"},
        {"copied, with another music folder",
         "cp -r old new; echo 'XDG_MUSIC_DIR=\"$HOME/Songs\"' > new/config/user-dirs.dirs"},
        {"copied, with its data outside", "cp -r old new", "new", "elsewhere"},
    };
    for (const auto& [what, steps, today, data] : cases) {
        SCOPED_TRACE(what);
        Home home(folder.filePath("old"));
        import({covered});
        const QString music = LQLocalSongFileManager::musicDirectory(),
                      own = folder.filePath(today) + music.mid(folder.filePath("old").size());
        EXPECT_EQ(QProcess::execute("sh", {"-c", "cd " + folder.path() + ";" + steps}), 0);
        const auto original = [&] {
            return test::readFile((music + "/a.mp3").toStdString()) +
                   test::readFile((music + "/img/a.mp3.png").toStdString());
        };
        const std::string before = original();

        home.enter(folder.filePath(today));
        if (data)
            qputenv("XDG_DATA_HOME", folder.filePath(data).toUtf8());
        manager.deleteAudioWithSongs({}); // reads the list anew, as a start does
        bool completed = false;
        manager.scanDiskRecovery({}, [&] { completed = true; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return completed; }, 10'000));
        ASSERT_EQ(manager.localSongs().size(), 1);
        EXPECT_EQ(manager.localSongs()[0]->path, own + "/a.mp3");
        EXPECT_EQ(QUrl(manager.localSongs()[0]->albumLogo).toLocalFile(), own + "/img/a.mp3.png");

        manager.deleteAudioWithSongs(manager.localSongs());
        EXPECT_FALSE(QFile::exists(own + "/a.mp3"));
        EXPECT_EQ(files() + files("img"), QStringList());
        EXPECT_EQ(original(), before);
        for (const char* name : {"old", "new"})
            QDir(folder.filePath(name)).removeRecursively();
    }
}

TEST_F(LocalMusicTest, AfterAChangeOfTheMusicFolderSongsOfOneNameKeepTheirFiles) {
    const QByteArray home = qgetenv("HOME");
    const QString first = import({place(sound("one.mp3"), "a.mp3")}).songs[0]->path;
    qputenv("HOME", folder.path().toUtf8());
    const auto second = import({place(sound("two.mp3", 3), "a.mp3")}).songs;
    EXPECT_EQ(manager.localSongs().size(), 2);
    EXPECT_TRUE(manager.localSongByPath(first));
    manager.deleteAudioWithSongs(second);
    EXPECT_TRUE(QFile::exists(first));
    qputenv("HOME", home);
}

TEST_F(LocalMusicTest, AnotherFileOfItsNameInANewMusicFolderIsNotTheSong) {
    const QByteArray home = qgetenv("HOME");
    const QString own = import({place(sound("one.mp3"), "a.mp3")}).songs[0]->path;
    qputenv("HOME", folder.path().toUtf8());
    const QString other = LQLocalSongFileManager::musicDirectory() + "/a.mp3";
    place(sound("one.mp3"), QDir(folder.path()).relativeFilePath(other)); // of its size, too
    manager.deleteAudioWithSongs({}); // reads the list anew, as a start does
    EXPECT_TRUE(manager.localSongByPath(own));
    manager.deleteAudioWithSongs(manager.localSongs());
    EXPECT_TRUE(QFile::exists(other));
    EXPECT_FALSE(QFile::exists(own));
    qputenv("HOME", home);
}

TEST_F(LocalMusicTest, MusicInAnEarlierHomeThatIsKeptInThisOneIsItsOwn) {
    Home home(folder.filePath("old"));
    const QString own = import({place(sound("one.mp3"), "a.mp3")}).songs[0]->path;
    home.enter(folder.path());
    const QString other = LQLocalSongFileManager::musicDirectory() + "/a.mp3";
    place(sound("two.mp3", 3), QDir(folder.path()).relativeFilePath(other));
    manager.deleteAudioWithSongs({}); // reads the list anew, as a start does
    EXPECT_TRUE(manager.localSongByPath(own));
    manager.deleteAudioWithSongs(manager.localSongs());
    EXPECT_TRUE(QFile::exists(other));
    EXPECT_FALSE(QFile::exists(own));
}

TEST_F(LocalMusicTest, AMusicFolderThatIsNowReachedByALinkHasItsSongsOnce) {
    import({place(sound("one.mp3"), "a.mp3")});
    const QString link = folder.filePath("link"),
                  choice = QString::fromUtf8(qgetenv("XDG_CONFIG_HOME")) + "/user-dirs.dirs";
    ASSERT_TRUE(QFile::link(platform::paths::music(), link));
    test::writeFile(choice.toStdString(), "XDG_MUSIC_DIR=\"" + link.toStdString() + "\"");
    manager.deleteAudioWithSongs({}); // reads the list anew, as a start does
    bool completed = false;
    manager.scanDiskRecovery({}, [&] { completed = true; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return completed; }, 10'000));
    EXPECT_EQ(manager.localSongs().size(), 1);
    manager.deleteAudioWithSongs(manager.localSongs());
    EXPECT_EQ(files(), QStringList());
    QFile::remove(choice);
}

TEST_F(LocalMusicTest, AFileThatIsListedTwiceGoesWithTheLastOfItsSongs) {
    const auto song = import({place(sound("one.mp3"), "a.mp3")}).songs[0];
    const QString link = folder.filePath("link");
    ASSERT_TRUE(QFile::link(QFileInfo(song->path).path(), link));
    const auto again = std::static_pointer_cast<LQLocalSong>(song->copy());
    again->path = link + "/a.mp3";
    ASSERT_TRUE(LQLocalSongDBInterface::addImportSong(*again));
    const QByteArray home = qgetenv("HOME");
    qputenv("HOME", folder.path().toUtf8()); // today's music folder would be known in spite of the link
    manager.deleteAudioWithSongs({});        // reads the list anew, as a start does
    for (const qsizetype left : {1, 0}) {
        manager.deleteAudioWithSongs({manager.localSongs()[0]});
        EXPECT_EQ(manager.localSongs().size(), left);
        EXPECT_EQ(QFile::exists(song->path), left > 0);
    }
    qputenv("HOME", home);
}

TEST_F(LocalMusicTest, SongsWhoseRowsAreBeyondSavingComeBackFromTheirFiles) {
    import({place(sound("one.mp3"), "a.mp3"), place(sound("two.mp3", 3), "b.mp3")});
    for (const bool isWhole : {false, true}) { // or only the page with the songs' paths
        SCOPED_TRACE(isWhole);
        auto root = musicDatabase()
                        .execQuery("select rootpage from sqlite_master where name = 'audio_info'")
                        .resultSet;
        ASSERT_TRUE(root.next());
        const qint64 page = root.longForColumnIndex(0);
        root.close();
        for (const char* statement : {"pragma wal_checkpoint(truncate)", "pragma shrink_memory"}) {
            auto answer = musicDatabase().execQuery(statement).resultSet;
            while (answer.next()) {
            }
        }
        QFile database(LQDBManager::dbPath());
        ASSERT_TRUE(database.open(QIODevice::ReadWrite) && database.seek(isWhole ? 0 : (page - 1) * 4096));
        database.write(QByteArray(isWhole ? int(database.size()) : 4096, 'x'));
        database.close();
        announced.clear();
        manager.setup();
        ASSERT_TRUE(QTest::qWaitFor([&] { return !announced.isEmpty(); }, 10'000));
        EXPECT_EQ(announced[0]["songs"].toList().size(), 2);
        EXPECT_EQ(manager.localSongs().size(), 2);
    }
}

TEST_F(LocalMusicTest, FindsWhatLiesInTheMusicFolderAlready) {
    import({place(sound("one.mp3"), "a.mp3")});
    const QString music = platform::paths::music();
    QDir().mkpath(music + "/Album");
    ASSERT_TRUE(QFile::copy(sound("one.mp3"), music + "/Album/a.mp3")); // imported under that name
    ASSERT_TRUE(QFile::copy(sound("two.mp3", 3), music + "/Album/b.mp3"));
    ASSERT_TRUE(QFile::copy(sound("three.mp3", 4), LQLocalSongFileManager::musicDirectory() + "/c.mp3"));
    announced.clear();
    manager.importFromMusicDirectory();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !announced.isEmpty(); }, 10'000));
    EXPECT_EQ(announced[0]["songs"].toList().size(), 2);
    EXPECT_EQ(files(), QStringList({"a.mp3", "b.mp3", "c.mp3"}));

    // Rows that are lost come back from the files.
    ASSERT_FALSE(musicDatabase().execUpdate("delete from list_items").error);
    announced.clear();
    manager.scanDiskRecovery();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !announced.isEmpty(); }, 10'000));
    QDir(music + "/Album").removeRecursively();
}

TEST_F(LocalMusicTest, ADownloadedSongOverwritesOnlyItself) {
    const QString source = place(sound("two.mp3", 3), "Seven.mp3");
    import({place(sound("one.mp3"), "Seven.mp3.d/Seven.mp3")});
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(7), source));
    EXPECT_EQ(files(), QStringList({"Seven (7).mp3", "Seven.mp3"}));
    const auto song = LQLocalMusic::localSongBySongId(7);
    ASSERT_TRUE(song);
    EXPECT_EQ(song->songName, "Seven");
    EXPECT_TRUE(QFile::exists(source));
    EXPECT_EQ(LQLocalMusic::localSongByAudioId(song->audioId), song);
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(7), place(source, "Seven.flac")));
    EXPECT_EQ(manager.localSongs().size(), 2) << "it came in another way meanwhile";

    announced.clear();
    QFile::remove(song->path);
    EXPECT_FALSE(LQLocalMusic::checkLocalSongExistBySongId(7));
    EXPECT_FALSE(LQLocalMusic::isLocalSongBySongId(7));
    ASSERT_EQ(announced.size(), 1);
    EXPECT_EQ(announced[0]["operation"], "remove");
}

TEST_F(LocalMusicTest, ASongStaysWhileTheDiskWithItsFolderIsAway) {
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(7), place(sound("one.mp3"), "a.mp3")));
    const QString music = LQLocalSongFileManager::musicDirectory();
    ASSERT_TRUE(QDir().rename(music, music + ".away"));
    const QString choice = QString::fromUtf8(qgetenv("XDG_CONFIG_HOME")) + "/user-dirs.dirs";
    for (const bool isEarlier : {false, true}) {
        SCOPED_TRACE(isEarlier ? "another music folder was chosen since" : "today's");
        if (isEarlier) {
            test::writeFile(choice.toStdString(), "XDG_MUSIC_DIR=\"" + folder.path().toStdString() + "\"");
            ASSERT_TRUE(QDir().mkpath(LQLocalSongFileManager::musicDirectory()));
            manager.deleteAudioWithSongs({}); // reads the list anew, as a start does
        }
        EXPECT_FALSE(LQLocalMusic::checkLocalSongExistBySongId(7));
        EXPECT_TRUE(LQLocalMusic::isLocalSongBySongId(7));
    }
    QFile::remove(choice);
    ASSERT_TRUE(QDir().rename(music + ".away", music));
}

TEST_F(LocalMusicTest, ASongStaysWhenItsFileIsOpenedAgainWhileThatDiskIsAway) {
    const QString source = place(sound("one.mp3"), "a.mp3");
    const auto songs = import({source}).songs;
    const QString music = LQLocalSongFileManager::musicDirectory();
    ASSERT_TRUE(QDir().rename(music, music + ".away"));
    ASSERT_TRUE(QFile::link("nowhere", music)); // where no folder can be made
    EXPECT_TRUE(import({source}).songs.isEmpty());
    EXPECT_FALSE(LQLocalMusic::importDownloadSong(remoteSong(7), source));
    EXPECT_EQ(manager.localSongs(), songs);
    QFile::remove(music);
    ASSERT_TRUE(QDir().rename(music + ".away", music));
}

TEST_F(LocalMusicTest, ADownloadTakesTheCopyThatAKilledClientLeft) {
    const QString source = place(sound("one.mp3"), "Seven.mp3");
    QDir().mkpath(LQLocalSongFileManager::musicDirectory());
    ASSERT_TRUE(QFile::copy(source, LQLocalSongFileManager::musicDirectory() + "/Seven.mp3"));
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(7), source));
    EXPECT_EQ(QDir(LQLocalSongFileManager::musicDirectory()).entryList(QDir::Files),
              QStringList("Seven.mp3"));
}

TEST_F(LocalMusicTest, ManyDownloadsAllGetTheirNames) {
    const QString source = place(sound("one.mp3"), "Seven.mp3");
    for (int songId = 1; songId <= 10; ++songId)
        ASSERT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(songId), source));
    for (const auto& song : manager.localSongs())
        EXPECT_TRUE(QTest::qWaitFor(
            [&] {
                LQTagLibWrapper tags(song->path);
                tags.readFile();
                return tags.texts.title == "Seven";
            },
            10'000));
}

TEST_F(LocalMusicTest, ADeletedDownloadsTagsDontGoToTheNextSongOfItsName) {
    const QString one = place(sound("one.mp3"), "Seven.mp3"), other = sound("two.mp3", 3);
    const auto song = download(7, one); // its tags wait for this thread
    LQLocalMusic::deleteAudioWithSong(song);
    ASSERT_TRUE(QFile::copy(other, song->path));
    EXPECT_TRUE(changes(download(8, one)->path, one)); // after them
    EXPECT_TRUE(LQLocalSongFileManager::isSameContent(other, song->path));
}

TEST_F(LocalMusicTest, NorDoTheyWhenOlderSongsGetTheirCovers) {
    const QString one = place(sound("one.mp3"), "Seven.mp3"), other = sound("two.mp3", 3);
    const auto song = download(7, one), newer = download(8, one);
    ASSERT_TRUE(changes(song->path, one) && changes(newer->path, one));
    QFile::remove(newer->path);
    ASSERT_TRUE(QFile::copy(one, newer->path));
    const auto isRepaired = [] {
        return platform::UserDefaults::standard().value("local-id3-compensate").toBool();
    };
    platform::UserDefaults::standard().remove("local-id3-compensate");
    manager.setup();
    ASSERT_TRUE(changes(newer->path, one)); // the older one's turn comes half a second later
    manager.deleteAudioWithSongs({song});
    ASSERT_TRUE(QFile::copy(other, song->path));
    ASSERT_TRUE(QTest::qWaitFor(isRepaired, 10'000));
    EXPECT_TRUE(changes(download(9, one)->path, one));
    EXPECT_TRUE(LQLocalSongFileManager::isSameContent(other, song->path));
}

TEST_F(LocalMusicTest, AnOfflineSongIsScrambledAndStaysSo) {
    const QString source = place(sound("one.mp3"), "Eight.mp3");
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(remoteSong(8, true), source));
    const QString path = LQLocalMusic::localSongBySongId(8)->path;
    const std::string scrambled = test::readFile(path.toStdString());
    EXPECT_EQ(scrambled.substr(0, 4), "ifmt");
    LQAudioTagUtil::writeTagToAudioFile(path, *remoteSong(8)); // as the repair of older songs does
    QEventLoop loop;
    QTimer::singleShot(500ms, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_EQ(test::readFile(path.toStdString()), scrambled);

    const QString text = folder.filePath("text.mp3");
    test::writeFile(text.toStdString(), "no song");
    EXPECT_FALSE(LQLocalMusic::importDownloadSong(remoteSong(9, true), text));
    EXPECT_FALSE(LQLocalMusic::isLocalSongBySongId(9));
}

TEST_F(LocalMusicTest, AScrambledSongGetsNoTags) {
    const QString path = place(sound("one.mp3"), "song.mp3"), text = folder.filePath("text.mp3");
    ASSERT_TRUE(LQLocalSongEncryptor::encryptFileWithPath(path));
    const std::string before = test::readFile(path.toStdString());
    EXPECT_TRUE(LQLocalSongEncryptor::encryptFileWithPath(path)); // is already
    LQTagLibWrapper tags(path);
    tags.readFile();
    tags.texts.title = "new";
    tags.artwork = QImage(8, 8, QImage::Format_RGB32);
    EXPECT_TRUE(tags.save(true));
    EXPECT_EQ(test::readFile(path.toStdString()), before);

    test::writeFile(text.toStdString(), "no song");
    EXPECT_FALSE(LQLocalSongEncryptor::encryptFileWithPath(text));
    EXPECT_FALSE(LQLocalSongEncryptor::encryptFileWithPath(folder.filePath("missing")));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList({"song.mp3", "text.mp3"}));
}

TEST_F(LocalMusicTest, ASongThatIsDeletedWhileItGetsItsTagsIsGone) {
    const auto songs = import({place(sound("long.wav", 120), "a.wav")}).songs;
    ASSERT_EQ(songs.size(), 1);
    std::atomic<bool> isWritten = false; // perhaps before anybody could look
    const QString path = songs[0]->path;
    std::jthread writing([&] {
        LQTagLibWrapper tags(path);
        tags.readFile();
        tags.texts.title = "new";
        tags.save();
        isWritten = true;
    });
    ASSERT_TRUE(QTest::qWaitFor([&] { return isWritten || files().contains(".tagging.wav"); }));
    manager.deleteAudioWithSongs(songs);
    test::writeFile(path.toStdString(), "another song"); // in its place
    writing.join();
    EXPECT_EQ(files(), QStringList("a.wav"));
    EXPECT_TRUE(test::readFile(path.toStdString()) == "another song");
}

TEST_F(LocalMusicTest, GroupsForPages) {
    import({place(sound("one.mp3"), "a.mp3"),
            place(sound("album.mp3", 2, "-metadata album=Beta -metadata artist=Someone"), "b.mp3")});
    const QVariantList albums = LQLocalMusic::localSongsGroupBy("album");
    ASSERT_EQ(albums.size(), 2);
    EXPECT_EQ(albums[0].toMap()["albumName"], "Beta");
    EXPECT_EQ(albums[1].toMap()["albumName"], "未知专辑");
    EXPECT_EQ(albums[1].toMap()["songs"].toList().size(), 1);
    EXPECT_EQ(LQLocalMusic::localSongsGroupBy("artist")[0].toMap()["artistName"], "Someone");
    EXPECT_TRUE(LQLocalMusic::localSongsGroupBy("genre").isEmpty());
}

TEST_F(LocalMusicTest, DeletesByTheNumbersThatPagesKnow) {
    LQLocalMusic::registerLQShell();
    QStringList ids;
    for (const auto& song : import({place(sound("one.mp3"), "a.mp3"), place(sound("two.mp3", 3), "b.mp3"),
                                    place(sound("three.mp3", 4), "c.mp3")})
                                .songs)
        ids << QString::number(song->audioId);
    announced.clear();
    LQShell::sharedInstance().exec("lqhybrid://localMusic/delete", {{"ids", ids[0] + ",abc," + ids[2]}});
    EXPECT_TRUE(announced.isEmpty()) << "thousands would hold up the window";
    ASSERT_TRUE(QTest::qWaitFor([&] { return announced.size() == 1; }));
    EXPECT_EQ(files(), QStringList("b.mp3"));
    EXPECT_EQ(announced[0]["songs"].toList().size(), 2);
}

TEST_F(LocalMusicTest, PlayedSongsStayInTheirBestQuality) {
    auto& cache = LQSongCacheManager::sharedInstance();
    const auto add = [&](qint64 songId, int level, const char* name = "one.mp3") {
        cache.addCacheSongWithId(songId, level, place(sound(name), "stream"));
    };
    EXPECT_EQ(cache.levelOfSongId(1), -1);
    add(1, 2);
    const auto size = QFileInfo(cache.cacheSongPathForSongId(1)).size();
    EXPECT_EQ(test::readFile(cache.cacheSongPathForSongId(1).toStdString()).substr(0, 4), "ifmt");
    add(1, 1, "two.mp3");
    EXPECT_EQ(cache.levelOfSongId(1), 2);
    EXPECT_EQ(QFileInfo(cache.cacheSongPathForSongId(1)).size(), size);
    add(1, 3, "two.mp3");
    EXPECT_EQ(cache.levelOfSongId(1), 3);
    EXPECT_NE(QFileInfo(cache.cacheSongPathForSongId(1)).size(), size);
    for (int songId = 2; songId <= 15; ++songId)
        add(songId, 2);
    EXPECT_TRUE(cache.cacheSongPathForSongId(1).isNull()) << "the oldest of 15";
    EXPECT_FALSE(cache.cacheSongPathForSongId(2).isNull());
    cache.removeCacheWithId(2);
    EXPECT_TRUE(cache.cacheSongPathForSongId(2).isNull());
}

TEST(SystemLibraryTest, ListsItsSongsUnderNumbersOfTheirOwn) {
    for (const auto& [persistentId, audioId] : {std::pair{0x12345678ull, 1379161720},
                                                {0x89ABCDEFull, 911487505},
                                                {0xFFFFFFFFull, 1},
                                                {0x80000000ull, 1073741824}})
        EXPECT_EQ(LQITunesMusicManager::audioIdOf(persistentId), audioId);

    const QString library = platform::paths::applicationSupport() + "/rhythmbox";
    QDir().mkpath(library);
    test::writeFile((library + "/rhythmdb.xml").toStdString(),
                    "<rhythmdb version=\"2.0\"><entry type=\"iradio\"><title>Radio</title></entry>"
                    "<entry type=\"song\"><location>file:///gone.mp3</location><hidden>1</hidden></entry>"
                    "<entry type=\"song\"><location>sftp://host/far.mp3</location></entry>"
                    "<entry type=\"song\"><title>A &amp; B</title><duration>240</duration>"
                    "<location>file:///music/a%20b.mp3</location></entry></rhythmdb>");
    const auto& songs = LQITunesMusicManager::sharedInstance().itunesSongs();
    ASSERT_EQ(songs.size(), 1);
    EXPECT_EQ(songs[0]->songName, "A & B");
    EXPECT_EQ(songs[0]->path, "/music/a b.mp3");
    EXPECT_EQ(songs[0]->singers, " ");
    EXPECT_EQ(songs[0]->toH5Dictionary()["length"], 240000);
    EXPECT_EQ(LQLocalMusic::localSongByAudioId(songs[0]->audioId), songs[0]);
}
