#include "Desktop/HotKeys/MenuItem.h"
#include "PagesFixture.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QTest>
#include <QWheelEvent>

class Keys : public PagesFixture {};

// Space plays and pauses, but not out of the middle of a sentence, nor when it presses a button.
TEST_F(Keys, thatAPageUsesDoNothingElse) {
    pages()["keys"] = "<input id=field><button id=button onclick='++this.value' value=0>";
    factory().gotoURL(address("keys"), false);
    ASSERT_TRUE(waitFor("document.getElementById('field')"));
    window().activateWindow();
    ASSERT_TRUE(wait([] { return window().isActiveWindow(); }));
    int presses = 0, plays = 0;
    const MenuItem play(
        {[] { return QString("播放"); }, [&](auto&) { ++plays; }, QKeySequence(Qt::Key_Space)}, &window(),
        nullptr);
    const auto pressSpace = [&] {
        ++presses;
        QTest::keyClick(window().windowHandle(), Qt::Key_Space);
    };
    // A press on its way would count for what has the focus by then.
    const auto allOthersArrive = [&](const QString& inPage) {
        return waitFor(QString("%1 == %2").arg(inPage).arg(presses - plays));
    };

    factory().currentWebContainer()->webView()->setFocus();
    run("field.focus()");
    EXPECT_TRUE(wait([&] {
        pressSpace(); // the page tells of its focus in its own time
        return run("field.value").toString().startsWith(' ');
    }));
    const int before = plays;
    pressSpace();
    EXPECT_TRUE(allOthersArrive("field.value.length"));
    EXPECT_EQ(plays, before);

    run("button.focus()");
    EXPECT_TRUE(wait([&] {
        pressSpace();
        return run("button.value").toInt() > 0;
    }));
    const int played = plays;
    pressSpace();
    EXPECT_TRUE(allOthersArrive("field.value.length + Number(button.value)"));
    EXPECT_EQ(plays, played);

    // Not when it was only clicked.
    run("document.activeElement.blur()");
    const QVariantMap place = run("button.getBoundingClientRect().toJSON()").toMap();
    const QPoint at(place["left"].toInt() + 5, place["top"].toInt() + 5);
    const int pressed = run("button.value").toInt();
    QWidget* const view = factory().currentWebContainer()->webView();
    QTest::mouseClick(window().windowHandle(), Qt::LeftButton, {}, view->mapTo(&window(), at));
    EXPECT_TRUE(waitFor(QString("button.value == %1").arg(pressed + 1)));
    pressSpace();
    EXPECT_EQ(plays, played + 1);

    run("button.remove()");
    EXPECT_TRUE(wait([&] {
        pressSpace();
        return plays > played + 1;
    }));
}

// No key could give it back.
TEST_F(Keys, withTheWheelLeaveAPageItsSize) {
    pages()["wheel"] = "<p style='height:9000px'>Text</p>";
    factory().gotoURL(address("wheel"), false);
    ASSERT_TRUE(waitFor("location.pathname.endsWith('/wheel') && document.querySelector('p')"));
    // A wheel that turns before the page is painted can keep the page engine from scrolling ever after.
    run("requestAnimationFrame(() => requestAnimationFrame(() => { window.isPainted = true; }))");
    ASSERT_TRUE(waitFor("window.isPainted"));
    const QVariant width = run("innerWidth");
    QWidget* const drawn = factory().currentWebContainer()->webView()->providerWebView().focusProxy();
    const auto turn = [&](Qt::KeyboardModifiers keys) {
        QWheelEvent event({99, 99}, drawn->mapToGlobal(QPointF(99, 99)), {}, {0, -120}, {}, keys, {}, false);
        QApplication::sendEvent(drawn, &event);
    };
    EXPECT_TRUE(wait([&] {
        turn(Qt::ControlModifier);
        turn({});
        return run("scrollY").toInt() > 0;
    }));
    EXPECT_EQ(run("innerWidth"), width);
}

// Whoever has no hand at the keys can paste, too. Elsewhere a right click is the page's own.
TEST_F(Keys, haveAMenuInAPagesFields) {
    pages()["menu"] =
        "<body style='margin:0'><input id=field style='position:fixed;left:0;top:0;width:300px;height:40px'>"
        "<p style='position:fixed;top:200px'>Text</p>";
    factory().gotoURL(address("menu"), false);
    ASSERT_TRUE(waitFor("location.pathname.endsWith('/menu') && document.querySelector('p')"));
    QGuiApplication::clipboard()->setText("雨天");
    const auto rightClick = [](const QPoint& place) {
        const QWidget& view = factory().currentWebContainer()->webView()->providerWebView();
        QTest::mouseClick(window().windowHandle(), Qt::RightButton, {}, view.mapTo(&window(), place));
    };
    run("clicks = 0; addEventListener('contextmenu', () => ++clicks)");
    bool isHeard = false;
    EXPECT_TRUE(wait([&] {
        if (!isHeard)
            rightClick({10, 210}); // the page hears of the pointer once it is painted
        return isHeard = isHeard || run("clicks").toInt() > 0;
    }));
    EXPECT_FALSE(QApplication::activePopupWidget());

    bool isChosen = false;
    QTimer chooser; // the menu keeps the caller
    QObject::connect(&chooser, &QTimer::timeout, [&] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu)
            return;
        for (QAction* const action : menu->actions())
            if (action->text() == "粘贴" && !std::exchange(isChosen, true))
                action->trigger();
        menu->close();
    });
    chooser.start(10);
    EXPECT_TRUE(wait([&] {
        if (!isChosen)
            rightClick({10, 10});
        return isChosen;
    }));
    EXPECT_TRUE(waitFor("field.value == '雨天'")) << run("field.value").toString().toStdString();
}
