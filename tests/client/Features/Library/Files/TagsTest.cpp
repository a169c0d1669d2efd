/*
 * Checks how tags are read from and written to sound files. Old tags don't say which character set
 * they use, so one part feeds bytes in known sets to TagEncoding and to LQTagLibWrapper and
 * compares the texts. The other part is about files: length and cover, damaged content, a full
 * disk, and saving twice. A wrapper is used in the order readFile, change, save, and results are
 * mostly read back through a new one.
 */
#include "Library/Files/LQTagLibWrapper.h"
#include "Library/Files/TagEncoding.h"
#include "SampleFiles.h"

#include <QDir>
#include <QFile>
#include <QStringEncoder>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include <id3v2tag.h>
#include <mpegfile.h>
#include <textidentificationframe.h>

#include <csignal>
#include <random>
#include <sys/resource.h>

using namespace testing;

namespace {

QByteArray in(const char* encoding, const QString& text) {
    return QStringEncoder(encoding, QStringEncoder::Flag::Stateless).encode(text);
}

// An MP3 without any tag, of this test's own.
QString untagged(const QTemporaryDir& folder) {
    const QString path = folder.filePath("song.mp3");
    // QFile::copy doesn't overwrite, so a file left by an earlier call in the same folder would
    // stay in use, tags included.
    QFile::remove(path);
    QFile::copy(QString::fromStdString(test::soundFile("bare.mp3", "-id3v2_version 0 -write_xing 0", 2)),
                path);
    return path;
}

void addId3v1(const QString& path, const QByteArray& title, const QByteArray& artist) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::Append));
    // An ID3v1 tag is the last 128 bytes of a file: 3 + 30 + 30 + 65. Longer texts aren't cut
    // here, so callers pass at most 30 bytes.
    file.write("TAG" + title.leftJustified(30, '\0') + artist.leftJustified(30, '\0') + QByteArray(65, '\0'));
}

void addTitle(const QString& path, const TagLib::String& title, TagLib::String::Type encoding) {
    TagLib::MPEG::File file(path.toUtf8());
    // The tag takes ownership of the frame, so it isn't deleted here. The encoding is what the
    // frame declares, whatever the text really holds.
    auto* const frame = new TagLib::ID3v2::TextIdentificationFrame("TIT2", encoding);
    frame->setText(title);
    file.ID3v2Tag(true)->addFrame(frame);
    ASSERT_TRUE(file.save());
}

QString titleOf(const QString& path) {
    LQTagLibWrapper tags(path);
    tags.readFile();
    return tags.texts.title;
}

size_t covers(const QString& path) {
    TagLib::MPEG::File file(path.toUtf8());
    return file.ID3v2Tag() ? file.ID3v2Tag()->frameList("APIC").size() : 0;
}

QByteArray contentOf(const QString& path) {
    return QByteArray::fromStdString(test::readFile(path.toStdString()));
}

QImage picture(Qt::GlobalColor color) {
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

} // namespace

TEST(TagsTest, FindsTheCharacterSetOfOldTags) {
    const struct {
        const char* encoding;
        const char* texts;
    } cases[] = {{"GB18030", "夜曲夜曲夜曲周杰伦周杰伦周杰伦"},
                 {"GB18030", "爱爱爱王菲王菲王菲"}, // too short for the detector
                 {"GB18030", "晴天晴天晴天JayJayJay"},
                 {"GB18030", "普通朋友普通朋友普通朋友陶喆陶喆陶喆"}, // letters beyond the first set
                 {"GB18030", "龍捲風龍捲風龍捲風周杰倫周杰倫周杰倫"},
                 {"GB18030", "吻別吻別吻別張學友張學友張學友"},
                 {"UTF-8", "夜曲夜曲夜曲"},
                 {"Big5", "後來後來後來劉若英劉若英劉若英"},
                 {"Shift_JIS", "さくらさくらさくらいきものがかり"},
                 {"windows-1251", "Подмосковные вечераТрошин"},
                 {"ISO-8859-1", "Café Café Café Édith Piaf"},
                 {"windows-1252", "GrüßeGrüßeGrüßeJan DelayJan DelayJan Delay"}, // pairs, as Chinese has
                 {"windows-1252", "Don’tDon’tDon’tEd SheeranEd SheeranEd Sheeran"},
                 {"windows-1252", "SeñoritaSeñoritaSeñorita"}, // one letter, which Baltic sets have, too
                 {"windows-1257", "Laužo šviesaLaužo šviesaLaužo šviesaFojeFojeFoje"},
                 {"GB18030", "Love爱你Love爱你Love爱你"},
                 {"windows-1250", "JaskółkaJaskółkaJaskółkaStan BorysStan BorysStan Borys"},
                 {"GB18030", "心 Heart心 Heart心 Heart"},
                 {"ISO-8859-1", ""}};
    for (const auto& [encoding, texts] : cases) {
        const QByteArray bytes = in(encoding, texts);
        EXPECT_EQ(TagEncoding::decode(bytes, TagEncoding::detect(bytes)), QString(texts)) << encoding;
    }
}

TEST(TagsTest, ReadsTextsThatTheOldestTagsCut) {
    const QTemporaryDir folder;
    // The cut after 30 bytes falls differently in each case. "A" and 14 characters of two bytes
    // make 29, so half a character is left over and must go; so it is with "AB" and nine
    // characters of three bytes. The French title has exactly 30, and its last byte is a whole
    // letter that must stay.
    const struct {
        const char* encoding;
        const char* title;
        const char* read;
    } cases[] = {{"GB18030", "A如果这都不算爱我有什么好悲哀谢谢", "A如果这都不算爱我有什么好悲哀"},
                 {"UTF-8", "AB如果这都不算爱我有什么", "AB如果这都不算爱我有"},
                 {"ISO-8859-1", "Les feuilles mortes du bout dé", "Les feuilles mortes du bout dé"}};
    for (const auto& [encoding, title, read] : cases) {
        const QString path = untagged(folder);
        addId3v1(path, in(encoding, title).left(30), "");
        EXPECT_EQ(titleOf(path), QString(read)) << encoding;
    }
}

TEST(TagsTest, ReadsTextsThatDontSayWhatTheyAre) {
    const QTemporaryDir folder;
    const QString title = "夜曲";
    QString path = untagged(folder);
    addId3v1(path, in("GB18030", title), in("GB18030", "周杰伦"));
    EXPECT_EQ(titleOf(path), title);

    path = untagged(folder);
    // Takes each byte of the UTF-8 text for a Latin-1 character, so the frame declares Latin-1 but
    // holds UTF-8.
    addTitle(path, TagLib::String(title.toStdString(), TagLib::String::Latin1), TagLib::String::Latin1);
    EXPECT_EQ(titleOf(path), title);

    // Of those that do say it, not even one that looks like something else is touched.
    for (const QString& text : {title, QString("Ò¹Çú")}) {
        // The second text is what the GB18030 bytes of the title look like in Latin-1. In a frame
        // that declares UTF-16 it must stay as it is, though guessing would turn it into the
        // title.
        path = untagged(folder);
        addTitle(path, TagLib::String(text.toStdString(), TagLib::String::UTF8), TagLib::String::UTF16);
        EXPECT_EQ(titleOf(path), text);
    }
}

TEST(TagsTest, ReadsBothTagsOfWaveFiles) {
    LQTagLibWrapper tags(
        QString::fromStdString(test::soundFile("info.wav", "-metadata title=夜曲 -metadata artist=Jay", 1)));
    tags.readFile();
    EXPECT_EQ(tags.texts.title, "夜曲");
    EXPECT_EQ(tags.texts.artist, "Jay");
}

TEST(TagsTest, ReadsLengthAndCoverOfEveryKind) {
    const std::string cover = (test::scratchFolder() / "cover.png").string();
    ASSERT_TRUE(picture(Qt::red).save(QString::fromStdString(cover)));
    // Takes the sound from the first input and the picture from the second. The picture is copied,
    // not encoded again, so its bytes can be compared with the file.
    const std::string with = "-i " + cover + " -map 0 -map 1 -c:v copy -disposition:v attached_pic ";
    for (const auto& [name, encoder] :
         {std::pair{"cover.mp3", ""}, {"cover.flac", ""}, {"cover.m4a", "-c:a aac "}}) {
        LQTagLibWrapper tags(QString::fromStdString(test::soundFile(name, with + encoder, 3)));
        tags.readFile();
        EXPECT_EQ(tags.length(), 3u) << name;
        EXPECT_EQ(tags.picture(), contentOf(QString::fromStdString(cover))) << name;
    }
}

TEST(TagsTest, DamagedFilesAreReadAsFarAsTheyGo) {
    const QTemporaryDir folder;
    // A fixed seed, so a failure comes again in the next run.
    std::mt19937 random(1);
    for (const char* name : {"cover.mp3", "cover.flac", "cover.m4a"}) {
        const std::string whole = test::readFile(test::scratchFolder() / name);
        ASSERT_FALSE(whole.empty()) << "made by the test before";
        const QString path = folder.filePath(name);
        for (int round = 0; round < 60; ++round) {
            // Every third round also cuts the file at a random length, which may be 0. Round 0
            // changes no bytes, round 59 up to 59 of them, all within the first 4000.
            std::string damaged = whole.substr(0, round % 3 == 0 ? random() % whole.size() : whole.size());
            for (int i = 0; i < round && !damaged.empty(); ++i)
                damaged[random() % std::min<size_t>(damaged.size(), 4000)] = char(random());
            test::writeFile(path.toStdString(), damaged);
            // Nothing is expected of the results: reading and saving have only to come to an end
            // without a crash.
            LQTagLibWrapper tags(path);
            tags.readFile();
            tags.texts.title = "new";
            tags.save();
        }
    }
}

TEST(TagsTest, AFullDiskLeavesTheSongAsItWas) {
    // Writing beyond the limit would otherwise end the process; with the signal ignored, the write
    // fails and save can report it.
    signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    for (const char* const name : {"full.mp3", "full.flac", "full.m4a", "full.wav", "full.wma"}) {
        const QString path = QString::fromStdString(test::soundFile(name, "", 2));
        const QByteArray content = contentOf(path);
        LQTagLibWrapper tags(path);
        tags.readFile();
        tags.texts.title = QString(20'000, 'x'); // more than a file's own reserve
        // Leaves 5000 bytes to grow, too few for a title of 20,000 letters. Only the soft limit
        // changes, so it can be raised again afterwards.
        const rlimit full{rlim_t(content.size() + 5000), before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        EXPECT_FALSE(tags.save()) << name;
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_EQ(contentOf(path), content) << name;
        // The same object saves once more: the failed attempt must not have lost the new title.
        EXPECT_TRUE(tags.save()) << name;
        EXPECT_EQ(titleOf(path), tags.texts.title) << name;
    }
}

TEST(TagsTest, WritesWhatHasChangedAndACoverOnce) {
    const QTemporaryDir folder;
    const QString path = untagged(folder);
    addId3v1(path, in("GB18030", "夜曲"), in("GB18030", "周杰伦"));
    const QByteArray before = contentOf(path);
    for (int i = 0; i < 2; ++i) {
        LQTagLibWrapper tags(path);
        tags.readFile();
        EXPECT_TRUE(tags.save());
        // In the first pass nothing was changed, so saving must leave every byte alone. In the
        // second the file already has the album and cover of the first, and so differs from the
        // start.
        EXPECT_EQ(contentOf(path) == before, i == 0);
        tags.texts.album = "十一月的萧邦";
        tags.artwork = picture(Qt::red);
        EXPECT_TRUE(tags.save());
        // Still one after the second pass: the new cover replaces the old one and isn't added to
        // it.
        EXPECT_EQ(covers(path), 1u);
    }
    LQTagLibWrapper tags(path);
    tags.readFile();
    EXPECT_EQ(tags.texts.album, "十一月的萧邦");
    EXPECT_EQ(tags.texts.title, "夜曲");
    // Hidden files are listed too, so a temporary file left by saving would show.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("song.mp3"));
}
