/*
 * Tests how the newest release is picked from a feed. The helper wraps the items in a channel and
 * joins version and page, or returns an empty string when nothing is offered.
 */
#include "SettingsPage/UpdateChecker.h"

#include <gtest/gtest.h>

TEST(UpdateCheckerTest, FindsTheNewestReleaseWithAPage) {
    const auto version = [](const QByteArray& items) {
        const auto release = UpdateChecker::newestRelease("<rss><channel>" + items + "</channel></rss>");
        return release ? release->version + u' ' + release->page.toString() : QString();
    };
    const QByteArray good = R"(<item><enclosure url="https://d/1" version="7.1.0"/></item>)";
    EXPECT_EQ(version(good), "7.1.0 https://d/1");
    // The place in the feed does not decide: 7.0.9 comes last and loses, while 7.10.0 below comes
    // last and wins.
    EXPECT_EQ(version(good + R"(<item><enclosure url="https://d/2" version="7.0.9"/></item>)"),
              "7.1.0 https://d/1");
    EXPECT_EQ(version(good + R"(<item><enclosure url="https://d/3" version="7.10.0"/></item>)"),
              "7.10.0 https://d/3");
    // A page that is a local file is not offered, however high its version.
    EXPECT_EQ(version(R"(<item><enclosure url="file:///bin/sh" version="9.0.0"/></item>)"), "");
    // One unclosed item spoils the whole feed, even the good release before it.
    EXPECT_EQ(version(good + "<item>"), "");
    EXPECT_FALSE(UpdateChecker::newestRelease("<html>404"));
    EXPECT_FALSE(UpdateChecker::newestRelease(""));

    // Cut anywhere, a feed offers nothing.
    const QByteArray whole = "<rss><channel>" + good + "</channel></rss>";
    for (qsizetype length = 0; length < whole.size(); ++length)
        EXPECT_FALSE(UpdateChecker::newestRelease(whole.left(length))) << length;
}
