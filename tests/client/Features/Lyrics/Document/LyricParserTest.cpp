#include "Document/LyricParser.h"
#include "Document/DateTimeUtils.h"
#include "Document/FormattedLyric.h"
#include "Document/LQLyricDataHandler.h"
#include "Document/LQLyricStringUtil.h"
#include "Document/LyricFile.h"

#include <QStringEncoder>

#include <gmock/gmock.h>

#include <random>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

using Line = std::tuple<qint64, qint64, QString>; // start, length, text

QList<Line> linesOf(const QList<Sentence>& sentences) {
    QList<Line> lines;
    for (const Sentence& sentence : sentences)
        lines.append({sentence.timeStamp, sentence.duration, sentence.text});
    return lines;
}

QList<std::pair<qint64, qint64>> regionsOf(const QList<TrcTimeRegion>& regions) {
    QList<std::pair<qint64, qint64>> pairs;
    for (const TrcTimeRegion& region : regions)
        pairs.append({region.charsCount, region.duration});
    return pairs;
}

QList<std::pair<QString, QString>> shownBy(const FormattedLyric& formatted) {
    QList<std::pair<QString, QString>> texts;
    for (const Sentence& row : formatted.rows)
        texts.append({row.shownText(), row.transLrcText});
    return texts;
}

const QByteArray lrc = "[ti:Song]\n[offset:-300]\n[00:01.00][00:05.5]A &amp; B\n[00:03.250]\n[00:07:00]x\n";
const QByteArray trc = "[00:10.00]<300>Hel<200>lo<500> world\n[00:10.60]<100>a<100>b\n"
                       "[00:12.00]Intro <400>sung\n[00:20.00]<0>skipped<300>kept\n";
const QByteArray translatedLrc =
    "[x-trans]lost\n[00:12.00]Bonjour\n[x-trans]Hello\n[00:10.00][00:40.00]Refrain\n"
    "[x-trans]Don&apos;t\n[00:50.00]Fin\n";
const QByteArray translatedTrc =
    "[00:01.00]<500>un<500> deux\n[00:01.00][x-trans]one two\n[00:03.00]<900>trois\n"
    "[00:05.00]\n[00:09.00]sans\n[x-trans]without\n";

} // namespace

TEST(LyricParser, ReadsLinesWithSeveralTimesAndWhatTheFileSaysOfItself) {
    EXPECT_EQ(LyricFile::typeOf(lrc), LyricTypeLrc);
    const LyricPtr lyric = LyricParser::parse(lrc, LyricTypeNone);
    ASSERT_TRUE(lyric);
    EXPECT_EQ(lyric->info.title, "Song");
    EXPECT_EQ(lyric->info.originalOffset, -300);
    EXPECT_THAT(linesOf(lyric->sentences), ElementsAre(Line{1000, 2250, "A & B"}, Line{3250, 2250, ""},
                                                       Line{5500, 414500, "A & B"}, Line{420000, 5000, "x"}));
    EXPECT_EQ(linesOf(FormattedLyric::format(*lyric).rows), linesOf(lyric->sentences));
    EXPECT_EQ(lyric->description(), "[ti:Song]\n[offset:-300]\n[00:01.000]A & B\n[00:03.250]\n"
                                    "[00:05.500]A & B\n[07:00.000]x\n");

    EXPECT_FALSE(LyricParser::parse(lrc.left(lrc.indexOf("[00:07")), LyricTypeNone));
}

TEST(LyricParser, TimesEachWord) {
    EXPECT_EQ(LyricFile::typeOf(trc), LyricTypeTrc);
    const LyricPtr lyric = LyricParser::parse(trc, LyricTypeNone);
    ASSERT_TRUE(lyric);
    EXPECT_THAT(linesOf(lyric->sentences),
                ElementsAre(Line{10000, 600, "Hello world"}, Line{10600, 1400, "ab"},
                            Line{12000, 8000, "sung"}, Line{20000, 300, "kept"}));
    const Sentence& first = lyric->sentences.first();
    EXPECT_THAT(regionsOf(first.regions),
                ElementsAre(std::pair(3, 300), std::pair(2, 200), std::pair(6, 100)));
    EXPECT_EQ(first.markedText(), "<300>Hel<200>lo<100> world");
    EXPECT_DOUBLE_EQ(LQLyricDataHandler::percentForSentence(&first, 10550).tint, 8.0 / 11);
}

TEST(LyricParser, GivesTranslationsToTheLineReadBefore) {
    const LyricPtr lines = LyricParser::parse(translatedLrc, LyricTypeXTransLrc);
    ASSERT_TRUE(lines);
    EXPECT_THAT(linesOf(lines->sentences),
                ElementsAre(Line{10000, 2000, "Refrain"}, Line{12000, 28000, "Bonjour\nHello"},
                            Line{40000, 10000, "Refrain\nDon't"}, Line{50000, 5000, "Fin"}));
    EXPECT_THAT(shownBy(FormattedLyric::format(*lines)),
                ElementsAre(std::pair("Refrain", ""), std::pair("Bonjour", "Hello"),
                            std::pair("Refrain", "Don't"), std::pair("Fin", "")));

    const LyricPtr words = LyricParser::parse(translatedTrc, LyricTypeXTrc);
    ASSERT_TRUE(words);
    EXPECT_EQ(words->sentences.first().originalText, "un deux[00:01.00][x-trans]one two");
    const FormattedLyric formatted = FormattedLyric::format(*words);
    EXPECT_THAT(shownBy(formatted), ElementsAre(std::pair("un deux", "one two"), std::pair("trois", ""),
                                                std::pair("", ""), std::pair("sans", "without")));
    EXPECT_EQ(formatted.rows[2].timeStamp, 3900); // where the words end
    EXPECT_EQ(formatted.rows[2].duration, 5100);
}

TEST(LyricParser, ReadsTimes) {
    const std::pair<QString, std::optional<qint64>> cases[] = {
        {"00:12.5", 12500},
        {"00:12.50", 12500},
        {"00:12", 12000},
        {"00:12:34", 754000},
        {"01:02:03.5", 3723500},
        {"-00:01.00", -1000},
        {"5:00", 300000},
        {"abc", std::nullopt},
        {":", 0},
        {"9223372036854775808:x", 60'000'000'000'000'000}};
    for (const auto& [tag, time] : cases)
        EXPECT_EQ(DateTimeUtils::parseTimeTag(tag), time) << tag.toStdString();

    const QString endless(30, u'9');
    for (const QString& form : {u"%1:00"_s, u"-%1:%1.%1"_s, u"%1:%1:%1.%1"_s})
        EXPECT_TRUE(DateTimeUtils::parseTimeTag(QString(form).replace("%1"_L1, endless)))
            << form.toStdString();
}

TEST(LyricParser, DecodesReferencesOnce) {
    EXPECT_EQ(LQLyricStringUtil::unescapeHTMLOfContent(
                  "a &amp; b &#x41;&#65;&#0;&#65535;&lt;&amp;gt;&hellip;&;&amp &apos;&quot;"),
              u"a & b AA&#0;&#65535;&lt;&gt;…&;&amp '\"");
}

TEST(LyricFile, TellsWhatItIs) {
    const QByteArray line = "[00:01.00]text\n";
    const QByteArray words = "[00:01.00]<1>te<2>xt\n";
    const std::pair<QByteArray, LyricType> cases[] = {
        {"", LyricTypeNone},
        {"no times\nat all\n", LyricTypeTxt},
        {"[ti:Song]\nplain\n", LyricTypeLrc},
        {line.repeated(7) + words.repeated(4), LyricTypeLrc}, // the first seven decide
        {line.repeated(3) + words.repeated(4), LyricTypeTrc},
        {words.repeated(3), LyricTypeLrc},
        {"<?xml version=\"1.0\"?>\n" + line, LyricTypeNone},
        {"<data><![CDATA[" + words.repeated(4) + "]]></data>", LyricTypeTrc},
        {"one page of text/css\n" + line, LyricTypeLrc},
        {"<html>\n<head>\n<title>503</title>\n</head>\n</html>\n", LyricTypeNone},
        {"\xFF\xFE[ti:x]\n", LyricTypeNone}};
    for (const auto& [bytes, type] : cases)
        EXPECT_EQ(LyricFile::typeOf(bytes), type) << bytes.toStdString();
}

TEST(LyricFile, ReadsTheCharacterSetsThatLyricsComeIn) {
    const QString text = u"[00:01.00]雨停在站牌下面\r\n[00:02.00]b\r\r[00:03.00]c\n[00:04.00]d"_s;
    const auto mark = QStringConverter::Flag::WriteBom;
    const QByteArray files[] = {text.toUtf8(),
                                QStringEncoder(QStringConverter::Utf8, mark)(text),
                                QStringEncoder(QStringConverter::Utf16LE, mark)(text),
                                QStringEncoder(QStringConverter::Utf16BE, mark)(text),
                                QStringEncoder("GB18030")(text),
                                QByteArray(5000, ' ') + '\n' + QByteArray(QStringEncoder("GB18030")(text))};
    for (const QByteArray& file : files) {
        const LyricPtr lyric = LyricParser::parse(file, LyricTypeLrc);
        ASSERT_TRUE(lyric) << file.toHex().toStdString();
        EXPECT_EQ(lyric->sentences.first().text, u"雨停在站牌下面");
    }
}

TEST(Sentence, CutsItsRegionsForARow) {
    const Sentence sentence{
        .text = "ab cd", .regions = {{.charsCount = 3, .duration = 600}, {.charsCount = 2, .duration = 400}}};
    struct Case {
        qsizetype start, length;
        QList<std::pair<qint64, qint64>> regions;
        bool startsWithSpace;
    };
    for (const Case& expected : {Case{0, 5, {{3, 600}, {2, 400}}, false}, Case{3, 2, {{2, 400}}, false},
                                 Case{2, 3, {{2, 400}}, true}, Case{1, 1, {{1, 200}}, false},
                                 Case{1, 3, {{2, 400}, {1, 200}}, false}}) {
        const Sentence::Part part = sentence.partOfRegions(expected.start, expected.length);
        EXPECT_EQ(regionsOf(part.regions), expected.regions) << expected.start << " " << expected.length;
        EXPECT_EQ(part.startsWithSpace, expected.startsWithSpace);
    }
}

TEST(Sentence, KnowsHowMuchOfItsWidthIsSung) {
    Sentence words{.text = "abcde",
                   .regions = {{.charsCount = 3, .duration = 600}, {.charsCount = 2, .duration = 400}}};
    words.measureRegions([](const QString& text) { return text.size() * 10; });
    const Sentence line{.duration = 1000, .text = "abcde", .textWidth = 50};
    const Sentence withoutDuration{.text = "abcde", .textWidth = 50};
    for (const auto& [elapsed, width] : {std::pair(300, 15), std::pair(800, 40), std::pair(2000, 50)})
        EXPECT_EQ(words.sungWidth(elapsed), width);
    EXPECT_EQ(line.sungWidth(500), 25);
    EXPECT_EQ(withoutDuration.sungWidth(500), 0);
}

TEST(FormattedLyric, FindsTheRowOfATime) {
    const FormattedLyric formatted{
        {{.timeStamp = 1000}, {.timeStamp = 2000}, {.timeStamp = 2000}, {.timeStamp = 3000}}};
    for (const auto& [time, row] : {std::pair(999, -1), std::pair(1000, 0), std::pair(1999, 0),
                                    std::pair(2000, 1), std::pair(2500, 2), std::pair(9000, 3)})
        EXPECT_EQ(formatted.highlightRow(time), row) << time;
    EXPECT_EQ(FormattedLyric().highlightRow(0), -1);
}

TEST(LQLyricDataHandler, SharesOfARow) {
    const Sentence line{.timeStamp = 10000, .duration = 4000, .text = "line"};
    const Sentence words{
        .timeStamp = 10000,
        .duration = 4000,
        .text = "words",
        .isWordTimed = true,
        .regions = {{.charsCount = 2, .duration = 1000}, {.charsCount = 3, .duration = 2000}}};
    struct Case {
        const Sentence* sentence;
        double time, play, tint;
    };
    for (const auto& [sentence, time, play, tint] :
         {Case{&line, 12000, 0.5, 1}, Case{&line, 9000, 0, 1}, Case{&line, 15000, 1, 1},
          Case{&words, 12000, 0.7, 0.7}, Case{&words, 11000, 0.4, 0.4}, Case{&words, 10000, 0.4, 0.4},
          Case{&words, 13500, 1, 1}, Case{nullptr, 0, 1, 1}}) {
        const LyricPercent percent = LQLyricDataHandler::percentForSentence(sentence, time);
        EXPECT_DOUBLE_EQ(percent.play, play) << time;
        EXPECT_DOUBLE_EQ(percent.tint, tint) << time;
    }
}

TEST(Lyric, WritesCreditsAndTimesForPeople) {
    Lyric lyric{.info = {.title = "T", .artist = "A"}, .sentences = {{.timeStamp = 4000, .text = "x"}}};
    LyricParser::addLyricHeader(lyric);
    EXPECT_THAT(linesOf(lyric.sentences),
                ElementsAre(Line{0, 2000, "T"}, Line{2000, 2000, u"演唱者: A"_s}, Line{4000, 0, "x"}));
    EXPECT_EQ(DateTimeUtils::generateTime(3'907'000), "01:05:07");
    EXPECT_EQ(DateTimeUtils::formatLongToTimeStr(3'907'000), "65:07");
    EXPECT_EQ(DateTimeUtils::formatDate("-", "20240131"), "2024-01-31");

    LyricInfo info{.originalOffset = 100, .currentOffset = 100};
    EXPECT_EQ(info.adjustOffset(350), 250);
    EXPECT_EQ(info.resetOffset(), -250);
    EXPECT_FALSE(info.saveOffset());
}

TEST(Lyric, IsTheSameByWhatItSaysOfItself) {
    const LyricInfo info{.title = "T", .artist = "A", .album = "L", .author = ""};
    const auto changed = [&](auto field, auto value) {
        LyricInfo other = info;
        other.*field = value;
        return Lyric{.info = other};
    };
    const std::pair<Lyric, bool> cases[] = {
        {{.info = info}, true},
        {changed(&LyricInfo::composer, "C"), true},
        {changed(&LyricInfo::title, "t"), false},
        {changed(&LyricInfo::author, QString()), false},
        {changed(&LyricInfo::totalTime, 1), false},
        {{.info = info, .sentences = {{}}}, false},
    };
    for (const auto& [other, isSame] : cases)
        EXPECT_EQ((Lyric{.info = info} == other), isSame) << other.description().toStdString();
    const Lyric untitled;
    EXPECT_EQ(untitled, untitled);
    EXPECT_FALSE(untitled == Lyric());
}

// Whatever a damaged file says, nothing crashes, and the rows of what is still
// taken for a lyric come in order.
TEST(LyricParser, SurvivesDamagedFiles) {
    std::mt19937 random(19);
    const char pieces[] = "[]<>:.-&#;\n\r 0123456789\xFF\xE5x";
    for (const QByteArray& whole : {lrc, trc, translatedLrc, translatedTrc}) {
        for (int round = 0; round < 3000; ++round) {
            QByteArray file = whole.repeated(1 + int(random() % 2));
            for (unsigned change = random() % 8 + 1; change > 0; --change) {
                const auto at = qsizetype(random() % unsigned(file.size()));
                const char piece = pieces[random() % (sizeof pieces - 1)];
                if (random() % 3 == 0)
                    file.insert(at, QByteArray(30, piece));
                else
                    file[at] = piece;
            }
            for (const qint64 type : {0, 1, 2, 3, 4, 5, 7}) {
                const LyricPtr lyric = LyricParser::parse(file, type);
                if (!lyric)
                    continue;
                const FormattedLyric formatted = FormattedLyric::format(*lyric);
                qint64 before = std::numeric_limits<qint64>::min();
                for (const Sentence& row : formatted.rows) {
                    EXPECT_GE(row.timeStamp, before);
                    EXPECT_GE(row.duration, 1);
                    before = row.timeStamp;
                    const double tint =
                        LQLyricDataHandler::percentForSentence(&row, double(before) + 100).tint;
                    EXPECT_TRUE(tint >= 0 && tint <= 1);
                }
            }
        }
    }
}
