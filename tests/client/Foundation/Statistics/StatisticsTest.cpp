/*
 * Shows, hides and clicks real widgets and compares the events that reach a sink set on the shared
 * ZKAnalytics instance. Pages report entering and leaving as they are shown and hidden, and a
 * click on a marked button is remembered briefly so that the next page can say where the user came
 * from. The fixture installs the sink and removes it again, since the instance outlives each test.
 * The last test writes to an event file directly, without the sink.
 */
#include "Base/Core/LQLogFactory.h"
#include "Statistics/EventFile.h"
#include "Statistics/LQStatistics.h"
#include "Statistics/LQTrackedPage.h"

#include <QFileInfo>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

namespace {

// QWidget must stay the first base: it has to be constructed before this is handed to
// LQTrackedPage.
struct Page : QWidget, LQTrackedPage {
    explicit Page(const QString& name, bool overlay = false)
        : LQTrackedPage(this), name(name), overlay(overlay) {}
    QString trk_pageName() const override { return name; }
    // The page's own trk_cnt is there to lose: the event must carry the computed one, while id
    // passes through unchanged.
    QVariantMap trk_pageParams() const override { return {{"trk_cnt", "mine"}, {"id", 7}}; }
    bool trk_needsManuallyTrackAppearanceForLastPage() const override { return overlay; }

    QString name;
    bool overlay;
};

struct Statistics : testing::Test {
    struct Sink : ZKAnalyticsSink {
        void take(const QVariantMap& event) override {
            events.append(event);
            // One short line per event, such as "enter Page_Jxhome", lets a test compare the order
            // of events as plain text.
            told.append(event["kind"].toString() + ' ' + event["page"].toString() +
                        event["label"].toString());
        }
        QVariantList events;
        QStringList told;
    };

    Statistics() { ZKAnalytics::getInstance().setSink(sink); }
    ~Statistics() override { ZKAnalytics::getInstance().setSink({}); }

    // Needs at least one event, because taking the last of an empty list is not allowed.
    QVariantMap last() const { return sink->events.last().toMap(); }

    std::shared_ptr<Sink> sink = std::make_shared<Sink>();
};

TEST_F(Statistics, KnowTheWayToAPage) {
    Page home("home");
    Page detail("detail");
    QPushButton button;
    LQTrackDefineOpen(&button, "x");

    home.show();
    // The click must come while home is shown: its name and the button's "x" form the trk-url that
    // detail reports below. The click adds no event of its own.
    button.click();
    home.hide();
    detail.show();
    EXPECT_EQ(last()["page"], "Page_Jxdetail");
    EXPECT_EQ(last()["properties"].toMap(),
              QVariantMap({{"trk-url", "k5gdl.home.x"}, {"trk_cnt", "k5gdl.detail.0.0"}, {"id", 7}}));
    EXPECT_EQ(sink->told, QStringList({"enter Page_Jxhome", "leave Page_Jxhome", "enter Page_Jxdetail"}));

    detail.name = "next"; // known before the page is left
    detail.hide();
    EXPECT_EQ(sink->told.last(), "leave Page_Jxdetail");
    detail.show();

    button.click();
    QTest::qWait(600);                 // the mark has had its half second
    QCoreApplication::processEvents(); // on a crowded machine the wait may end first
    detail.hide();
    home.show();
    EXPECT_FALSE(last()["properties"].toMap().contains("trk-url"));
}

TEST_F(Statistics, AnOverlayLeavesAndReturnsToThePageBeneath) {
    Page window("window");
    Page overlay("overlay", true);
    // Both halves begin alike: showing the overlay makes the window beneath leave first.
    const QStringList entered{"enter Page_Jxwindow", "leave Page_Jxwindow", "enter Page_Jxoverlay"};

    window.show();
    overlay.show();
    overlay.hide();
    EXPECT_EQ(sink->told, entered + QStringList({"leave Page_Jxoverlay", "enter Page_Jxwindow"}));
    window.hide();
    EXPECT_EQ(sink->told.last(), "leave Page_Jxwindow");

    sink->told.clear();
    window.show();
    overlay.show();
    // The window already left when the overlay came, so hiding it reports nothing more, and
    // closing the overlay does not bring back a page that is hidden.
    window.hide();
    overlay.hide();
    EXPECT_EQ(sink->told, entered + QStringList("leave Page_Jxoverlay"));
}

TEST_F(Statistics, CountClicksAndEvents) {
    QPushButton button;
    // The button sits on no page, so the page comes from the name given here. The dot in
    // "nav.back" becomes an underscore in the control's name.
    LQTrackDefineClick(&button, "nav.back", "player", {{"a", 1}});
    button.click();
    EXPECT_EQ(last()["page"], "Page_Jxplayer");
    EXPECT_EQ(last()["control"], "Button-nav_back");
    EXPECT_EQ(last()["properties"].toMap()["a"], 1);

    LQTrackLog("appearance", {{"style", "dark"}});
    EXPECT_EQ(last()["label"], "appearance");
    // The braces are needed: with round brackets this would declare a function. A page without a
    // name sends nothing, so the count stays at the click and the log entry.
    Page nameless{QString()};
    nameless.show();
    EXPECT_EQ(sink->events.size(), 2);
}

TEST_F(Statistics, ShowEachEventWhileSomebodyWatches) {
    LQLogFactory& log = LQLogFactory::sharedInstance();
    const quint64 level = log.systemLogLevel();
    // Ordinary log output is silenced so that the captured text comes from the tracking; the old
    // level is put back before the checks.
    log.setSystemLogLevel(LQLogNothing);
    ZKAnalytics::getInstance().setIdentity({.appKey = "key", .secret = "hidden", .channel = "100001"});
    testing::internal::CaptureStderr();
    // Off, on and off again shows that the switch works in both directions. The secret set above
    // must not appear in the output either.
    for (const bool on : {false, true, false}) {
        LQStatistics::setRealtimeTracking(on);
        LQStatistics::commitEvent(on ? "watched" : "unseen");
    }
    const std::string shown = testing::internal::GetCapturedStderr();
    log.setSystemLogLevel(level);
    EXPECT_THAT(shown, testing::HasSubstr("watched"));
    EXPECT_THAT(shown, testing::Not(testing::ContainsRegex("unseen|hidden")));
    EXPECT_EQ(last()["appKey"], "key");
    EXPECT_EQ(last()["channel"], "100001");
    EXPECT_TRUE(LQStatistics::debugVerificationURL().isEmpty()) << "there is no page to open";
}

TEST_F(Statistics, TellWhoseEventsTheyAre) {
    LQStatistics::setup();
    // Set again after setup(), so that the event arrives here whatever sink setup() leaves behind.
    ZKAnalytics::getInstance().setSink(sink);
    LQStatistics::commitEvent("one");
    EXPECT_EQ(last()["appKey"], "20000001");
    EXPECT_EQ(last()["channel"], "100001");
}

TEST(EventFile, KeepsOnlyTheLatest) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("events");
    {
        // The block destroys the file object before the sizes and the content are read.
        EventFile file(path, 1000);
        for (int i = 0; i < 200; ++i)
            file.take({{"number", i}});
    }
    // The 200 lines of 13 to 15 bytes make 2890 bytes together. Staying below 2100 in the two
    // files, each limited to about 1000, means that older lines were dropped.
    EXPECT_LT(QFileInfo(path).size() + QFileInfo(path + ".1").size(), 2100);
    QFile latest(path);
    ASSERT_TRUE(latest.open(QIODevice::ReadOnly));
    EXPECT_TRUE(latest.readAll().endsWith("{\"number\":199}\n"));
}

} // namespace
