#include "Desktop/HotKeys/MenuItem.h"
#include "PagesFixture.h"

#include <QTest>

class Keys : public PagesFixture {};

// Space plays and pauses, but not out of the middle of a sentence.
TEST_F(Keys, thatTypeInAPagesFieldsDoNothingElse) {
    pages()["keys"] = "<input id=field>";
    factory().gotoURL(address("keys"), false);
    ASSERT_TRUE(waitFor("document.getElementById('field')"));
    window().activateWindow();
    ASSERT_TRUE(wait([] { return window().isActiveWindow(); }));
    int plays = 0;
    const MenuItem play(
        {[] { return QString("播放"); }, [&](auto&) { ++plays; }, QKeySequence(Qt::Key_Space)}, &window(),
        nullptr);
    const auto pressSpace = [] { QTest::keyClick(window().windowHandle(), Qt::Key_Space); };

    factory().currentWebContainer()->webView()->setFocus();
    run("field.focus()");
    EXPECT_TRUE(wait([&] {
        pressSpace(); // the page tells of its focus in its own time
        return run("field.value").toString().startsWith(' ');
    }));
    const int before = plays;
    pressSpace();
    EXPECT_TRUE(waitFor("field.value.length > 1"));
    EXPECT_EQ(plays, before);

    run("field.blur()");
    EXPECT_TRUE(wait([&] {
        pressSpace();
        return plays > before;
    }));
}
