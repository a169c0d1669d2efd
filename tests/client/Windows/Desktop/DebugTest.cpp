/*
 * Logs through the shared factory from two threads into a console, then drives the debug panel and
 * the split view inside a plain window by clicks. The log level is global, so the first test puts
 * the old one back.
 */
#include "Desktop/Debug/LQDebugConsole.h"
#include "Desktop/Debug/LQDebugManager.h"
#include "Widgets/Button/LQButton.h"

#include <QRegularExpression>
#include <QSplitter>
#include <QTest>
#include <gmock/gmock.h>

#include <thread>

TEST(DebugConsole, ShowsLinesOfAnyThread) {
    auto& log = LQLogFactory::sharedInstance();
    const quint64 before = log.systemLogLevel();
    LQDebugConsole console;
    const auto say = [](const char* message) {
        LQLogFactory::log(LQLogInfo, "Default", "x/a.mm", "f", 7, message);
    };
    log.setSystemLogLevel(LQLogNothing);
    say("quiet");
    log.setSystemLogLevel(LQLogDebug);
    say("hi");
    say("");
    std::thread([&] { say("there"); }).join();
    // Two blocks are "hi" and "there": the line logged at LQLogNothing and the empty one add none.
    EXPECT_TRUE(QTest::qWaitFor([&] { return console.blockCount() == 2; }));
    log.setSystemLogLevel(before);
    const QString line = R"(\d\d-\d\d \d\d:\d\d:\d\d \[Default-INFO\]\(a\.mm:7\): )";
    EXPECT_TRUE(
        QRegularExpression('^' + line + "hi\n" + line + "there$").match(console.toPlainText()).hasMatch())
        << console.toPlainText().toStdString();
}

TEST(DebugPanel, OpensWithinTheWindowAndCloses) {
    // The panel is centred on the indicator, then pushed inside the window. The centre (40, 120)
    // less 100 gives (-60, 20), so x becomes 0; the next one would start at (670, 470) and is held
    // at (600, 400).
    EXPECT_EQ(LQDebugManager::panelFrame({20, 100, 40, 40}, {800, 600}), QRect(0, 20, 200, 200));
    EXPECT_EQ(LQDebugManager::panelFrame({750, 550, 40, 40}, {800, 600}), QRect(600, 400, 200, 200));
    QWidget window;
    window.resize(800, 600);
    window.show();
    LQDebugManager::open(&window);
    auto* const indicator = window.findChild<LQButton*>();
    indicator->click();
    EXPECT_FALSE(indicator->isVisible());
    for (LQButton* const button : window.findChildren<LQButton*>())
        if (button->text() == "Close")
            button->click();
    EXPECT_TRUE(indicator->isVisible());
    LQDebugManager::close();
    EXPECT_TRUE(window.findChildren<LQButton*>().isEmpty());

    LQDebugManager::openSplitVC(&window);
    auto* const panes = window.findChild<QSplitter*>();
    EXPECT_EQ(panes->geometry(), QRect(80, 80, 400, 400));
    // A pane can't be squeezed away: asked for 0, it keeps 100.
    panes->setSizes({0, 400});
    EXPECT_EQ(panes->sizes().value(0), 100);
}
