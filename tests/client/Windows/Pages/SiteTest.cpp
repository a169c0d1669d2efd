/*
 * Drives the hosted pages in the real page engine and checks what they show against the player,
 * downloads, local library and user behind them. A test opens a page, acts on it by script, by
 * pointer or by a command to the shell, and then polls the page or the native objects until the
 * result is there. The native objects are shared by the whole process, so what one test leaves in
 * the playlist, the library or the user is met by the next. That is why several tests end by
 * emptying them.
 */
#include "PagesFixture.h"

#include "Account/LQAccount.h"
#include "Catalogue.h"
#include "Downloads/LQSongDownloadManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "SampleFiles.h"
#include "Shell/HostedPages.h"
#include "Statistics/ZKAnalytics.h"
#include "platform/MainThread.h"

#include <QApplication>
#include <QDrag>
#include <QImage>
#include <QLineEdit>
#include <QTest>

namespace {

class Site : public PagesFixture {
protected:
    // The path is checked along with the ready mark, since the page being left may still carry its
    // own mark. A failed assertion here ends only this helper; the test that called it goes on.
    static void open(const QString& page, const QVariantMap& parameters = {}) {
        factory().gotoURL(HostedPages::page(page, parameters), true);
        ASSERT_TRUE(
            waitFor("document.querySelector('main.ready') && location.pathname.includes('/" + page + "/')"))
            << page.toStdString();
    }
    // With the pages' own modules; goes on while it runs.
    void runModule(const QString& source) {
        // The source stands in a JavaScript template literal, so a backtick or a dollar sign with
        // a brace in it would be taken for syntax. Adding the script does not wait for its
        // imports; callers have the module set a flag, or wait for what it shows.
        run("const script = document.createElement('script'); script.type = 'module';"
            "script.textContent = `" +
            source + "`; document.head.append(script)");
    }
};

} // namespace

TEST_F(Site, showsMusicOnEveryPage) {
    // The selector is what proves that a page has content, or says that it has none. The empty
    // cases count on no song having been imported or played before in this process.
    const struct {
        const char* page;
        QVariantMap parameters;
        const char* shows;
    } cases[] = {{"index", {}, ".covers li"},
                 {"playlist", {}, ".covers li"},
                 {"toplist", {}, ".song"},
                 {"playlist-detail", {{"id", 601}}, ".song"},
                 {"album-detail", {{"id", 11}}, ".song"},
                 {"artist-detail", {{"id", 1}}, ".covers li"},
                 {"song", {{"id", 1003}}, ".comments li"},
                 {"collect", {}, ".song"},
                 {"search", {{"query", QString::fromUtf8(service::songs()[0].name) + " "}}, ".song"},
                 {"search", {{"query", "nothing like it"}}, ".empty"},
                 {"local-song", {}, ".empty"},
                 {"recentplay", {}, ".empty"},
                 {"purchased", {}, ".empty"},
                 {"playlist-edit", {}, "input"}};
    // One look is enough here, without polling: the ready mark that open() waits for has to mean
    // that the content is in place.
    for (const auto& [page, parameters, shows] : cases) {
        open(page, parameters);
        EXPECT_TRUE(run(QString("!!document.querySelector('main %1')").arg(shows)).toBool()) << page;
    }
}

TEST_F(Site, countsEachPageThatIsEnteredAndLeft) {
    struct Sink : ZKAnalyticsSink {
        void take(const QVariantMap& event) override {
            // Other events are passed over. The prefix is seven characters long, so mid(7) leaves
            // the bare page name, as in "enter albumdetail".
            if (event["page"].toString().startsWith("Page_Jx"))
                told << event["kind"].toString() + ' ' + event["page"].toString().mid(7);
        }
        QStringList told;
    };
    open("playlist-detail", {{"id", 601}});
    const auto sink = std::make_shared<Sink>();
    // Set only after the first page is open, so the list starts with that page being left, not
    // entered.
    ZKAnalytics::getInstance().setSink(sink);
    open("album-detail", {{"id", 11}});
    factory().goBack();
    EXPECT_TRUE(waitFor("location.pathname.includes('/playlist-detail/')"));
    EXPECT_EQ(sink->told, QStringList({"leave collectdetail", "enter albumdetail", "leave albumdetail",
                                       "enter collectdetail"}));
    // The sink would otherwise go on collecting during later tests.
    ZKAnalytics::getInstance().setSink({});
}

TEST_F(Site, repeatsASearchToTheLetter) {
    // Markup, quotes, braces, a character beyond ASCII, and "$&", which JavaScript's replace()
    // would swap for the matched text: a page that builds its heading without care would change
    // one of them.
    const QString query = R"(<b>"$&" {} 雨)";
    open("search", {{"query", query}});
    EXPECT_TRUE(run("document.querySelector('h1').textContent").toString().contains(query));
}

TEST_F(Site, takesACommentOnASong) {
    open("song", {{"id", 1003}});
    // Sent twice in a row, as an impatient hand would. The text holds markup and an ampersand,
    // which must come back as text.
    run("document.querySelector('input').value = '<b>雨</b> & 风';"
        "const send = document.querySelector('form .primary'); send.click(); send.click()");
    EXPECT_TRUE(waitFor("document.querySelector('.comments p').textContent == '<b>雨</b> & 风'"));
    // Opened anew, so that the comment has to come from the service and not from what the page
    // added itself.
    open("song", {{"id", 1003}});
    EXPECT_TRUE(waitFor("document.querySelector('.comments p').textContent == '<b>雨</b> & 风'"));
    // The second comment is a different one, so the two clicks have left a single comment.
    EXPECT_TRUE(run("document.querySelectorAll('.comments p')[1].textContent != '<b>雨</b> & 风'").toBool());
}

TEST_F(Site, showsAndPlaysWhatWasAskedForLast) {
    tonvale::setMainThreadRunner(platform::runOnMainThread);
    open("purchased");
    // The older request is answered last: 'old' and song 1001 arrive after 300 ms, when 'new' and
    // song 1005 have long been asked for. isOver follows 100 ms later, which gives a wrong late
    // answer the time to show itself.
    runModule("import {show} from '../shared/dom.js';"
              "import {play, playOnceThere} from '../shared/songs.js';"
              "const late = value => new Promise(done => setTimeout(() => {"
              "    done(value); setTimeout(() => window.isOver = true, 100); }, 300));"
              "show(() => late('old')); show(() => 'new');"
              "playOnceThere(late([{songId: 1001}])); play([{songId: 1005}]);");
    ASSERT_TRUE(waitFor("window.isOver"));
    EXPECT_EQ(run("document.querySelector('main').textContent").toString(), "new");
    const LQPlayerService& player = LQPlayerService::sharedInstance();
    ASSERT_TRUE(wait([&] { return player.isPlaying(); }));
    EXPECT_EQ(player.currentSong()->songId, 1005);
    // The player outlives the test; with an empty list nothing is left over for the next one.
    LQPlaylistManager::sharedInstance().activeList()->removeAllPlayItems();
}

TEST_F(Site, forgetsAFailureWhileItTriesAgain) {
    open("purchased");
    // On the first call tries is 0, so fail() runs and the promise is rejected. On the second it
    // is 1, which ends the expression early, and the promise stays open for good. The waiting
    // state therefore lasts long enough to be looked at.
    runModule("import {show} from '../shared/dom.js';"
              "let tries = 0; show(() => new Promise((_, fail) => tries++ || fail()))");
    ASSERT_TRUE(waitFor("document.querySelector('.empty button')"));
    run("document.querySelector('.empty button').click()");
    ASSERT_TRUE(waitFor("document.querySelector('.waiting')"));
    // The old message is hidden rather than removed, so the check is on its computed visibility
    // and not on its absence.
    EXPECT_EQ(run("getComputedStyle(document.querySelector('.empty p')).visibility").toString(), "hidden");
}

TEST_F(Site, writesOnlyTheRowsNearby) {
    open("purchased");
    // All 5000 rows exist as elements, but a row gets its name only when it comes near the view.
    // Counting .song thus gives 5000, while counting .name gives the rows that have been written.
    runModule(
        "import {show} from '../shared/dom.js'; import {songList} from '../shared/songs.js';"
        "show(() => songList(Array.from({length: 5000}, (_, i) => ({songId: 1001 + i, songName: 'no. ' + "
        "i}))))");
    ASSERT_TRUE(waitFor("document.querySelectorAll('.song').length == 5000"));
    EXPECT_TRUE(run("document.querySelector('.name').textContent == 'no. 0'").toBool());
    EXPECT_LT(run("document.querySelectorAll('.name').length").toInt(), 100);
    run("document.querySelectorAll('.song')[4000].scrollIntoView()");
    // The name is missing until the row is written, hence the optional access; the expression is
    // merely false until then.
    EXPECT_TRUE(waitFor(
        "document.querySelectorAll('.song')[4000].querySelector('.name')?.textContent == 'no. 4000'"));
    run("[...document.querySelectorAll('.song')].pop().focus()"); // as Shift+Tab from behind the list
    EXPECT_TRUE(waitFor("document.activeElement.querySelector('.name')?.textContent == 'no. 4999'"));
}

// Few hands hold the pointer still while they click.
TEST_F(Site, takesASlipOfThePointerForAClick) {
    // Presses 20 pixels inside the element, moves 4 pixels to the right and releases there. The
    // rectangle is turned into a plain object by toJSON() so that it arrives as a map, and its
    // page coordinates are mapped to the window, where the mouse events go.
    const auto slipOn = [](const QString& element) {
        const QVariantMap box = run("isHeard = false; addEventListener('mousemove', () => isHeard = true);"
                                    "document.querySelector('" +
                                    element + "').getBoundingClientRect().toJSON()")
                                    .toMap();
        const QPoint from = factory().currentWebContainer()->webView()->mapTo(
            &window(), QPoint(box["left"].toInt() + 20, box["top"].toInt() + 20));
        const QPoint to = from + QPoint(4, 0);
        QWindow* const pointed = window().windowHandle();
        EXPECT_TRUE(wait([&] {
            // Going to the far point and back makes a real movement in every round, and ends where
            // the press is to happen.
            for (const QPoint& at : {to, from})
                QTest::mouseMove(pointed, at);
            return run("isHeard").toBool(); // once the page is painted
        }));
        QTest::mousePress(pointed, Qt::LeftButton, {}, from);
        QTest::mouseMove(pointed, to);
        QTest::mouseRelease(pointed, Qt::LeftButton, {}, to);
    };
    QTimer end; // or a drag would keep the caller
    // A drag runs an event loop of its own, in which this timer still fires. Cancelling ends the
    // drag, and the page then gets the dragend that the last check waits for.
    QObject::connect(&end, &QTimer::timeout, &QDrag::cancel);
    end.start(20);

    open("index");
    // Browsers let images be dragged by default, so a slip on a cover would start a drag and lose
    // the click. The detail page opening shows that it counted as a click.
    slipOn(".covers img");
    ASSERT_TRUE(
        waitFor("location.pathname.includes('/playlist-detail/') && document.querySelector('.ready')"));

    // What a page means to be dragged still is.
    run("document.querySelector('.detail img').draggable = true;"
        "addEventListener('dragend', () => window.isDragged = true)");
    slipOn(".detail img");
    EXPECT_TRUE(waitFor("window.isDragged"));
}

TEST_F(Site, standsWhereItWasLeft) {
    open("toplist");
    run("scrollTo(0, 70); location.href = '../album-detail/index.html?id=11'");
    ASSERT_TRUE(waitFor("document.querySelector('main.ready') && location.pathname.includes('/album-')"));
    EXPECT_EQ(run("scrollY").toInt(), 0);
    factory().goBack();
    // Polled, as the old position can be reached only once the list is long enough again to be
    // scrolled.
    EXPECT_TRUE(waitFor("location.pathname.includes('/toplist/') && scrollY == 70"));
}

TEST_F(Site, playsWithOneClick) {
    tonvale::setMainThreadRunner(platform::runOnMainThread);
    const LQPlayerService& player = LQPlayerService::sharedInstance();
    open("playlist-detail", {{"id", 601}});
    run("document.querySelectorAll('.song button')[2].click()"); // the second song
    ASSERT_TRUE(wait([&] { return player.isPlaying(); }));
    EXPECT_EQ(player.currentSong()->songId, 1003);
    EXPECT_FALSE(service().requests("/audio/1003").empty());
    EXPECT_TRUE(waitFor("document.querySelector('[data-playing]')?.dataset.song == '1003'"));
    LQShell::sharedInstance().exec("lqcommand://player/next");
    EXPECT_TRUE(waitFor("document.querySelector('[data-playing]')?.dataset.song == '1018'"));

    // From here on the page's own handlers are replaced: events are kept by name and answers by
    // ticket. The marks on the playing row are therefore checked before this, while the page still
    // hears of changes.
    run("window.answers = {}; LqHybrid.fireEvent = (name, payload) => answers[name] = payload;"
        "LqHybrid._handleSuccessMessageFromNative = (header, body) => answers[header.ticket] = body");
    // Leads to no new page: the commands are taken by the application, and the recorded answers
    // stay in place.
    const auto send = [](const QString& command) { run("location.href = '" + command + "'"); };
    send("lqhybrid://event/subscribe?ticket=901&eventName=PlayModeChangedEvent");
    // The mode is changed only after the subscription is confirmed, or its event could be missed.
    EXPECT_TRUE(waitFor("answers[901]"));
    send("lqcommand://playlist/setMode?mode=Random");
    EXPECT_TRUE(waitFor("answers.PlayModeChangedEvent?.mode == 'Random'"));
    send("lqcommand://playlist/add?position=next&songIds=1001");
    const auto list = LQPlaylistManager::sharedInstance().activeList();
    // position=next means directly behind the current song, not at the end of the list.
    EXPECT_TRUE(wait([&] { return list->indexOfItemWithSongId(1001) == list->currentIndex() + 1; }));
    send("lqhybrid://playlist/getMode?ticket=902&playlist=mainlist");
    EXPECT_TRUE(waitFor("answers[902]?.mode == 'Random'"));
    send("lqhybrid://playlist/get?ticket=903&playlist=mainlist");
    EXPECT_TRUE(waitFor("answers[903]?.list.find(song => song.songId == 1001)?.songName"));

    open("recentplay");
    // Looks for the song in any row, since song 1018 was started after it.
    EXPECT_TRUE(waitFor("[...document.querySelectorAll('.song')].some(row => row.dataset.song == '1003')"));
    list->removeAllPlayItems();
}

TEST_F(Site, showsAListAsItIsAfterAChange) {
    // Stands in for a login; the empty dictionary at the end takes it back.
    LQUser::currentUser().updateWithDictionary({{"userId", "9"}});
    open("playlist-detail", {{"id", 501}});
    EXPECT_TRUE(run("document.querySelectorAll('.song').length == 4").toBool());
    LQShell::sharedInstance().exec("lqcommand://song/addToCollect?songIds=1003&collectId=501");
    // The page is not opened again: four songs become five because it follows the change by
    // itself.
    EXPECT_TRUE(waitFor("document.querySelectorAll('.song').length == 5"));
    // The page that renames it is another one; this one waits in the sidebar.
    run("location.href = 'lqhybrid://wexo/send?ticket=9&api=wexo.nimbara.music.list.collectservice."
        "updatecollect&param=' + encodeURIComponent(JSON.stringify({listId: 501, title: '散步'}))");
    EXPECT_TRUE(waitFor("document.querySelector('h1').textContent == '散步'"));
    LQUser::currentUser().updateWithDictionary({});
}

TEST_F(Site, goesFromSongToSongWithTheArrows) {
    // Looks up the focused element at each press, so a series of presses follows the focus. The
    // made-up event does not bubble, so it has to be handled at the focused row itself or on the
    // way down to it.
    const QString press =
        "const press = key => document.activeElement.dispatchEvent(new KeyboardEvent('keydown', {key}));";
    open("album-detail", {{"id", 11}});
    // From row 0 to 1, to 2 and back to 1.
    run(press +
        "document.querySelector('.song').focus(); press('ArrowDown'); press('ArrowDown'); press('ArrowUp')");
    EXPECT_TRUE(run("document.activeElement == document.querySelectorAll('.song')[1]").toBool());

    open("toplist");
    // The last row of one list leads on to the first row of the next.
    run(press + "document.querySelector('.songs').lastChild.focus(); press('ArrowDown')");
    EXPECT_TRUE(run("document.activeElement == document.querySelectorAll('.songs')[1].firstChild").toBool());
    // The same list is built twice, with the focus on a button in its last row. The second build
    // replaces that button, and the focus must land on the new row in the same place instead of
    // being lost.
    runModule("import {show} from '../shared/dom.js'; import {songList} from '../shared/songs.js';"
              "const build = () => songList([{songId: 1001}, {songId: 1002}]); await show(build);"
              "document.querySelector('.song:last-child button').focus(); await show(build);"
              "window.isAnew = true");
    ASSERT_TRUE(waitFor("window.isAnew"));
    EXPECT_TRUE(run("document.activeElement == document.querySelectorAll('.song')[1]").toBool());
}

TEST_F(Site, downloadsAnAlbum) {
    LQUser::currentUser().updateWithDictionary({{"userId", "9"}});
    service().setFault("/audio", {.bytesPerSecond = 20'000}); // until it has been seen
    open("album-detail", {{"id", 11}});
    const int songs = run("document.querySelectorAll('.song').length").toInt();
    run("document.querySelector('.download').click()");
    const auto& manager = LQSongDownloadManager::instance();
    // More than one task is needed, as the double click below works on two rows.
    EXPECT_TRUE(wait([&] { return manager.allTaskNodes().size() > 1; }));
    open("local-song");
    ASSERT_TRUE(waitFor("document.querySelector('.downloads progress')?.value > 0"));
    run("document.querySelector('.downloads li button').click()");
    EXPECT_TRUE(
        wait([&] { return manager.allTaskNodes().value(0)->taskStatus == LQDownloadStatus::Paused; }));
    // A double click: in its midst the next row moves up.
    run("const [first, next] = document.querySelectorAll('.downloads li');"
        "first.lastChild.dispatchEvent(new MouseEvent('click', {detail: 1}));"
        "next.lastChild.dispatchEvent(new MouseEvent('click', {detail: 2}))");
    // The double click should remove the first download alone, its second half, with detail 2,
    // being ignored. The others now finish at full speed, which makes one song fewer than the
    // album has; two fewer would mean that the second click counted.
    service().clearFaults();
    LQSongDownloadManager::instance().startAllTasks();
    EXPECT_TRUE(waitFor("!document.querySelector('.downloads li') && document.querySelector('.song')"));
    EXPECT_EQ(LQLocalMusic::localSongsGroupBy().size(), songs - 1);
    // The next test expects to find the local library empty.
    for (const auto& song : LQLocalSongManager::sharedInstance().localSongs())
        LQLocalMusic::deleteAudioWithSong(song);
    LQUser::currentUser().updateWithDictionary({});
}

TEST_F(Site, listsPlaysAndDeletesSongsOfThisMachine) {
    tonvale::setMainThreadRunner(platform::runOnMainThread);
    open("local-song");
    EXPECT_TRUE(run("!!document.querySelector('.empty')").toBool());
    LQLocalSongManager::sharedInstance().importAudioFiles(
        {QString::fromStdString(test::soundFile("zero.mp3", "", 2)),
         QString::fromStdString(test::soundFile("one.mp3", "-metadata album=Beta")),
         QString::fromStdString(test::soundFile("two.mp3"))});
    ASSERT_TRUE(waitFor("document.querySelectorAll('.song').length == 3"));
    // Deleting takes two clicks with a pause between. Two at once on the last row must leave it
    // there, and a blur after the first click must withdraw the question. remove() clicks
    // properly, 600 ms apart.
    run("window.last = [...document.querySelectorAll('.song')].pop();"
        "const kept = last.querySelector('.actions').lastChild; kept.click(); kept.click();" // too soon
        "window.remove = button => { button.click(); setTimeout(() => button.click(), 600); };"
        "const gone = document.querySelector('.song .actions').lastChild;"
        "gone.click(); gone.dispatchEvent(new Event('blur'));"
        "window.isCalledOff = !gone.classList.contains('sure'); remove(gone)");
    EXPECT_TRUE(run("window.isCalledOff").toBool());
    // The number is read from the very element kept in last. Had the list been built anew, that
    // element would be detached and still say 3.
    EXPECT_TRUE(waitFor("last.querySelector('i').textContent == '2'")) << "a long list would jump to its top";
    LQLocalSongManager::sharedInstance().importAudioFiles(
        {QString::fromStdString(test::soundFile("three.mp3"))});
    EXPECT_TRUE(waitFor("last.isConnected && last.querySelector('i').textContent == '3'")) << "likewise";
    run("remove(document.querySelector('.song .actions').lastChild)");
    EXPECT_TRUE(waitFor("last.querySelector('i').textContent == '2'"));
    run("document.querySelectorAll('.song button')[0].click()");
    EXPECT_TRUE(waitFor("document.querySelector('.song').dataset.playing == ''"));
    // Of many songs the answer comes later than of all else.
    run("const later = setTimeout, ends = [], answer = LqHybrid._handleSuccessMessageFromNative;"
        "window.setTimeout = (end, time) => time == 10000 ? ends.push(end) : later(end, time);"
        "LqHybrid._handleSuccessMessageFromNative = (header, body) => {"
        "    if (body.length) ends.forEach(end => end());"
        "    answer(header, body); }");
    run("document.querySelectorAll('nav button')[1].click()");
    EXPECT_TRUE(waitFor("document.querySelector('h2')?.textContent == 'Beta'"));
    // A click by script does not move the focus, so the page has to put it on the button itself.
    EXPECT_TRUE(waitFor("document.activeElement == document.querySelectorAll('nav button')[1]"));
    EXPECT_TRUE(waitFor("document.querySelector('.song').dataset.playing == ''"));
    run("window.beta = document.querySelector('h2')");
    LQLocalSongManager::sharedInstance().importAudioFiles(
        {QString::fromStdString(test::soundFile("four.mp3", "-metadata album=Alpha"))});
    // Alpha sorts before Beta, so the heading moves from index 0 to 1. indexOf compares elements,
    // so a new heading with the same text would not do.
    EXPECT_TRUE(waitFor("[...document.querySelectorAll('h2')].indexOf(beta) == 1")) << "albums stay, too";
    run("remove(document.querySelector('.song .actions').lastChild)");
    EXPECT_TRUE(waitFor("document.querySelector('h2') == beta"));
    // Notes each event and still passes it on, because the page needs it to update its rows.
    run("window.heard = []; const fire = LqHybrid.fireEvent;"
        "LqHybrid.fireEvent = (name, event) => { heard.push(event); fire(name, event); }");
    run("remove(document.querySelector('.song .actions').lastChild)");
    EXPECT_TRUE(waitFor("document.querySelectorAll('.song').length == 1"));
    EXPECT_TRUE(waitFor("heard.some(e => e.event == 'importedAudioChanged' && e.operation == 'remove' &&"
                        "e.count == 1 && e.songs.length == 1)"));

    QWidget bar(&window()); // as the play bar, beside the page
    bar.resize(window().width(), 30);
    bar.show();
    for (const QString place : {"document.querySelector('.song')", "document.querySelector('h1')"}) {
        const int top = run(place + ".getBoundingClientRect().top").toInt();
        EXPECT_TRUE(wait([&] {
            // Two neighbouring points, so that the pointer moves in every round even if it already
            // rests there.
            for (const int x : {40, 41})
                QTest::mouseMove(window().windowHandle(), {x, top + 9});
            return run(place + ".matches(':hover')").toBool(); // once the page is painted
        }));
        run("window.asking = document.querySelector('.song .actions').lastChild; asking.click()");
        // Height 9 lies within the bar, which is 30 high, so the pointer leaves the page
        // altogether. Starting from the heading as well shows that leaving the page withdraws the
        // question even when the pointer was not on the row.
        QTest::mouseMove(window().windowHandle(), {40, 9});
        EXPECT_TRUE(waitFor("!asking.classList.contains('sure')")) << "the next click would delete";
    }

    // Three songs came first, then two more, and four were removed.
    EXPECT_EQ(LQLocalMusic::localSongsGroupBy().size(), 1);
    LQPlaylistManager::sharedInstance().activeList()->removeAllPlayItems();
}

TEST_F(Site, followsTheUser) {
    const auto shows = [](const QString& song) {
        return waitFor("document.querySelector('main').textContent.includes('" + song + "')");
    };
    open("collect");
    EXPECT_TRUE(shows("四号站台的猫"));
    // The callbacks are empty, as the page itself has to show that the user has changed. It stays
    // open throughout, through the logout too.
    LQAccount::authorizeUser(
        "13800000000", "pelora", [](const LQUser&) {}, [](const LQError&) {});
    EXPECT_TRUE(shows("山那边的邮差"));
    LQAccount::logout();
    EXPECT_TRUE(shows("四号站台的猫"));
}

TEST_F(Site, uploadsAPictureForAPage) {
    open("playlist-edit");
    const QString file = QDir::tempPath() + "/cover.png";
    QImage picture(7, 7, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(file));
    QTimer chooser;
    // The file dialog keeps its caller, so a timer has to fill it in from within. It looks for the
    // line edit of a dialog made of Qt widgets, and does nothing while no modal window is open.
    QObject::connect(&chooser, &QTimer::timeout, [&] {
        if (QWidget* const panel = QApplication::activeModalWidget()) {
            auto* const place = panel->findChild<QLineEdit*>();
            place->setFocus();
            place->setText(file);
            QTest::keyClick(place, Qt::Key_Return);
        }
    });
    chooser.start(20);
    // Loads the address from the answer as an image. A width of 7 shows that it leads to the
    // picture made above, not merely that some answer came.
    run("LqHybrid._handleSuccessMessageFromNative = (header, body) => {"
        "const i = new Image; i.onload = () => window.side = i.width; i.src = body.url; };"
        "location.href = 'lqhybrid://upload/image?ticket=1'");
    EXPECT_TRUE(waitFor("window.side == 7"));
}
