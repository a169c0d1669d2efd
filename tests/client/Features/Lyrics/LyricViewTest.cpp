#include "../Player/Service/PlayerFixture.h"
#include "Gateway/LQReachabilityManager.h"
#include "View/LQMultiLineLyricVC.h"
#include "View/LQSingleLineLyricVC.h"
#include "Widgets/Label/LQLabel.h"

#include <QAbstractScrollArea>
#include <QScrollBar>

using namespace testing;

namespace {

// Which of the two colours are found in a part of the picture.
struct Colors {
    bool plain = false;
    bool highlight = false;
    friend bool operator==(const Colors&, const Colors&) = default;
};

void PrintTo(const Colors& colors, std::ostream* stream) {
    *stream << (colors.plain ? "plain " : "") << (colors.highlight ? "highlight" : "");
}

struct LyricItemViewTest : Test {
    LyricItemViewTest() {
        view.setTextColor(Qt::blue);
        view.setHighlightColor(Qt::red);
        QFont font = view.textFont();
        font.setPixelSize(20);
        view.setTextFont(font);
        view.setBackgroundColor(Qt::black);
    }
    Colors colorsIn(const QRect& part) { return colorsIn(view, part); }
    static Colors colorsIn(QWidget& of, const QRect& part) {
        const QImage image = of.grab(part).toImage();
        Colors found;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x) {
                found.plain |= image.pixelColor(x, y).blue() > 0;
                found.highlight |= image.pixelColor(x, y).red() > 0;
            }
        return found;
    }

    const Colors plain{.plain = true};
    const Colors highlight{.highlight = true};
    LQLyricItemView view;
};

} // namespace

TEST_F(LyricItemViewTest, HighlightsOneLineFromTheLeft) {
    view.resize(400, 40);
    view.setInOneLine(true);
    view.setText(QString(10, u'雨'));
    view.setPercent({.play = 0.5, .tint = 0.5});
    EXPECT_EQ(colorsIn({0, 0, 200, 40}), highlight);
    EXPECT_EQ(colorsIn({200, 0, 200, 40}), plain);
    EXPECT_EQ(colorsIn({0, 0, 100, 40}), Colors()); // the text is in the middle

    QFont smaller = view.textFont();
    smaller.setPixelSize(10);
    view.setHighlightFont(smaller);
    EXPECT_EQ(colorsIn({100, 0, 40, 40}), Colors());
    EXPECT_EQ(colorsIn({160, 0, 40, 40}), highlight);
    view.setHighlightFont({});

    // Too long: first its beginning, then its end.
    view.setText(QString(20, u'雨') + QString(20, u' ') + u'雨');
    view.setPercent({.play = 0.4, .tint = 0});
    EXPECT_EQ(colorsIn({380, 0, 20, 40}), plain);
    view.setPercent({.play = 0.5, .tint = 0});
    EXPECT_EQ(colorsIn({340, 0, 30, 40}), Colors());
    EXPECT_EQ(colorsIn({370, 0, 30, 40}), plain);
}

TEST_F(LyricItemViewTest, LettersMayThrowAShadow) {
    LQView ground;
    ground.resize(400, 40);
    ground.setBackgroundColor(Qt::black);
    LQLyricItemView letters(&ground);
    letters.resize(400, 40);
    letters.setTextColor(Qt::blue);
    letters.setText("雨");
    for (const bool opened : {true, false}) {
        letters.setOpenTextLayerShadow(opened);
        EXPECT_EQ(colorsIn(ground, ground.rect()), (Colors{true, opened})) << "a grey one";
    }
}

TEST_F(LyricItemViewTest, HighlightsAWrappedTextLineByLine) {
    const QString text(30, u'雨');
    const int height = LQLyricItemView::heightForPreferredWidth(205, 0, text, {}, view.textFont());
    view.resize(205, height);
    view.setTextAlignment(LyricAlignLeft);
    view.setText(text);
    view.setPercent({.play = 0.5, .tint = 0.5});
    const int line = height / 3;
    EXPECT_EQ(colorsIn({0, 0, 205, line}), highlight);
    EXPECT_EQ(colorsIn({0, line, 100, line}), highlight);
    EXPECT_EQ(colorsIn({100, line, 105, line}), plain);
    EXPECT_EQ(colorsIn({0, 2 * line, 205, line}), plain);

    const double withTranslation =
        LQLyricItemView::heightForPreferredWidth(205, 7.5, text, "x", view.textFont());
    EXPECT_EQ(withTranslation, height + 15 + 2 + line);
}

namespace {

struct LyricControllersTest : PlayerFixture {
    explicit LyricControllersTest(const std::function<void()>& lastRun = [] {}) : PlayerFixture(lastRun) {
        lines.resize(300, 150);
        lines.show();
        line.resize(300, 40);
        line.show();
    }
    // The rows in sight that are being sung or have been.
    QList<const LQLyricItemView*> tinted(const QWidget& view) const {
        QList<const LQLyricItemView*> items = view.findChildren<const LQLyricItemView*>();
        items.removeIf([](const auto* item) { return !item->isVisible() || item->percent().tint <= 0; });
        return items;
    }
    // The row being sung is where the list glides to.
    bool isInTheMiddle(const QWidget& view) const {
        const auto rows = tinted(view);
        return rows.size() == 1 && std::abs(rows[0]->mapTo(&view, rows[0]->rect().center()).y() - 75) <= 2;
    }
    QString tips() const {
        for (const auto* const label : lines.findChildren<const LQLabel*>())
            if (label->isVisible())
                return label->attributedStringValue().text;
        return {};
    }
    LQMultiLineLyricVC lines;
    LQSingleLineLyricVC line;
};

struct LyricsAfterAStart : LyricControllersTest {
    LyricsAfterAStart()
        : LyricControllersTest([this] {
              keepQueue({1022}); // an instrumental
              service_.setFault("/gw/", {.status = 503});
          }) {}
};

} // namespace

TEST_F(LyricsAfterAStart, SayWhyThereIsNoneAsSoonAsItIsKnown) {
    EXPECT_TRUE(QTest::qWaitFor([&] { return tips() == "暂无歌词"; }));
    service_.clearFaults();
    platform::NotificationCenter::defaultCenter().post(LQNetworkStatusChangedNotification);
    EXPECT_TRUE(QTest::qWaitFor([&] { return tips() == "纯音乐，请欣赏"; }));
}

TEST_F(LyricControllersTest, SayWhyThereIsNoLyric) {
    EXPECT_EQ(tips(), "Pelora音乐·Sonavel");
    EXPECT_EQ(line.lyricItemView()->text(), "Pelora音乐·听见每一首歌");
    struct Case {
        const char *song, *lines, *line;
    };
    for (const auto& [song, linesText, lineText] :
         {Case{"1012", "暂无歌词", "暂无动态歌词"},         // an error page in its place
          Case{"1022", "纯音乐，请欣赏", "纯音乐，请欣赏"}, // instrumental
          Case{"1004", "", "暂无动态歌词"}}) {              // a plain text
        player.playWithSongIds({song}, "mainlist");
        playing();
        EXPECT_TRUE(QTest::qWaitFor([&, expected = QString(lineText)] {
            return line.lyricItemView()->text() == expected;
        })) << song;
        EXPECT_TRUE(QTest::qWaitFor([&, expected = QString(linesText)] { return tips() == expected; }))
            << song;
    }
}

TEST_F(LyricControllersTest, ASongBeginsBeforeItsFirstLine) {
    const auto isAtTheBeginning = [this] {
        const auto rows = lines.findChildren<const LQLyricItemView*>();
        return line.lyricItemView()->text() == "Pelora音乐·听见每一首歌" &&
               std::ranges::any_of(rows, [this](const auto* row) {
                   return row->isVisible() && row->text() == "猫在等末班的车" &&
                          row->mapTo(&lines, QPoint()).y() >= 0;
               });
    };
    for (const char* const song : {"1005", "1008", "1005"}) { // at last with a lyric that is there already
        player.playWithSongIds({song}, "mainlist");
        playing();
        engine->position = 30'000;
        ASSERT_TRUE(QTest::qWaitFor([&] { return tinted(lines).size() == 1; }));
        ASSERT_TRUE(QTest::qWaitFor([&] { return !isAtTheBeginning(); }));
    }
    player.playWithSongIds({"1008"}, "mainlist");
    playing();
    engine->position = 30'000;
    player.playWithSongIds({"1005"}, "mainlist");
    playing();
    EXPECT_TRUE(QTest::qWaitFor(isAtTheBeginning));

    engine->position = 30'000;
    ASSERT_TRUE(QTest::qWaitFor([&] { return isInTheMiddle(lines); }));
    engine->position = 0; // the song is repeated
    EXPECT_TRUE(QTest::qWaitFor(isAtTheBeginning));
}

TEST_F(LyricControllersTest, FollowTheSong) {
    player.playWithSongIds({"1005"}, "mainlist"); // a line every four seconds
    playing();
    for (const int second : {18, 22}) {
        engine->position = second * 1000;
        ASSERT_TRUE(QTest::qWaitFor(
            [&] { return tinted(lines).size() == 1 && tinted(lines)[0]->percent().tint < 1; }));
        ASSERT_TRUE(QTest::qWaitFor([&] { return isInTheMiddle(lines); }));
        auto* const list = lines.findChild<QAbstractScrollArea*>();
        list->verticalScrollBar()->setValue(0); // the listener looks back
        lines.lyricView()->scrollToCurrentRow(false);
        EXPECT_TRUE(isInTheMiddle(lines));
        const LQLyricItemView& row = *tinted(lines)[0];
        EXPECT_EQ(row.text(), line.lyricItemView()->text());
        EXPECT_DOUBLE_EQ(row.percent().tint, line.lyricItemView()->percent().tint);
    }

    // One that opens in the middle of the song is there at once.
    player.pause();
    LQMultiLineLyricVC later;
    ASSERT_TRUE(QTest::qWaitFor([&] { return later.lyricView()->currPlayingRowIndex() > 0; }));
    later.resize(300, 150);
    later.show();
    EXPECT_TRUE(isInTheMiddle(later));

    // What leaves at the edges has faded by then.
    later.setBackgroundColor(Qt::black);
    const QImage picture = later.grab().toImage();
    const auto brightest = [&](int top) {
        int value = 0;
        for (int y = top; y < top + 6; ++y)
            for (int x = 0; x < picture.width(); ++x)
                value = std::max(value, qGray(picture.pixel(x, y)));
        return value;
    };
    EXPECT_LT(brightest(0), 40);
    EXPECT_LT(brightest(picture.height() - 6), 40);
}
