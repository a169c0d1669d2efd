/*
 * Checks the containers in which the client shows pages: their style, visit history, place in the
 * sidebar, pictures, dialogs and files installed ahead of time. Most tests open a page through a
 * shell command or the container factory and then question the current page by script until it has
 * the expected state. The factory, its history and the system's appearance outlive a test, so
 * tests count from the history's present length and put the rest back. The first two tests use a
 * history of their own and need no page.
 */
#include "PagesFixture.h"

#include "Library/Files/ImageFolder.h"
#include "WebCache/LQWebPreloadService.h"
#include "WebCache/PlinthSettings.h"
#include "WebPackages.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/SystemAppearance.h"

#include <QDir>
#include <QFile>
#include <QImage>
#include <QTemporaryDir>
#include <QTest>

namespace {

// One entry, at row 3.
SidebarRows sidebarOf(const QUrl& only) {
    // Two functions: one finds the row of a page, the other opens the page of a row. Both hold a
    // copy of the address, so they work after this call has returned.
    return {[only](const QUrl& page) { return page == only ? 3 : -1; },
            [only](int row, bool log) {
                // A row of -1 means that nothing is selected, so there is no page to open.
                if (row >= 0)
                    LQWebContainerFactory::sharedInstance().selectMenuAction(only, log);
            }};
}

// As often as the engine's thread for it went back to sleep.
int timesDrawn() {
    // Linux lists the threads of a process here, each with a status file that counts how often it
    // gave up the processor by itself.
    for (const QString& thread : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QFile file("/proc/self/task/" + thread + "/status");
        const QString status = file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
        // Linux cuts thread names to 15 characters, so only the beginning is compared. The line
        // break before the label below keeps it from matching inside "nonvoluntary_ctxt_switches".
        if (status.startsWith("Name:\tVizCompositor"))
            return status.section("\nvoluntary_ctxt_switches:", 1).section('\n', 0, 0).toInt();
    }
    // No such thread was found; the caller has to tell this from an engine at rest.
    return 0;
}

class Containers : public PagesFixture {
protected:
    // The title of each page is its name, which is how shows() recognises it.
    Containers() {
        for (const char* name : {"a", "b", "c", "d", "plain"})
            pages()[name] = "<title>" + std::string(name) + "</title><body>" + name;
    }
    // Both belong to the process, so the next test would otherwise find this one's sidebar row and
    // installed files.
    ~Containers() override {
        factory().setSidebar({});
        LQWebPreloadService::tearDown();
    }

    static bool shows(const QString& title) {
        // The title is compared as well, since the page before it is complete too and may still be
        // answering.
        return waitFor("document.readyState == 'complete' && document.title == '" + title + "'");
    }
    // Goes through the shell as the client's own links do. A failed ASSERT_TRUE ends only this
    // helper.
    static void open(const QString& name) {
        LQShell::sharedInstance().exec(address(name.toStdString()).toString());
        ASSERT_TRUE(shows(name));
    }
    // The last part of each visited path, from all tests so far; callers skip what was there
    // before them.
    static QStringList history() {
        QStringList names;
        for (const QUrl& visit : factory().visitHistory().logArray())
            names << visit.path().section('/', -1);
        return names;
    }
};

} // namespace

TEST(VisitHistory, keepsPagesWorthGoingBackTo) {
    LQVisitHistoryLogger history;
    const auto visit = [&](const char* url) { history.logVisit(QUrl(QString::fromUtf8(url))); };
    // Another site, one whose name merely ends in the same letters, a picture with its ending in
    // capitals and a script with a query.
    for (const char* ignored : {"https://evil.example/x", "https://evilpelora.example/",
                                "https://h5.pelora.example/a.JPG", "https://h5.pelora.example/a.js?x"})
        visit(ignored);
    // An empty history has its cursor at -1, and going back from there yields nothing.
    EXPECT_EQ(history.cursor(), -1);
    EXPECT_FALSE(history.cursorGoBack());
    visit("https://h5.pelora.example/A");
    visit("https://h5.pelora.example/app/PeloraDesktop/H5App/playlist-edit/index.html?id=1");
    visit("https://h5.pelora.example/B");
    visit("lqcommand://showSetting");
    // Three of the four visits are kept, and two steps back from the last lead to the first, /A.
    EXPECT_EQ(history.logArray().size(), 3);
    history.cursorGoBack();
    EXPECT_EQ(history.cursorGoBack()->path(), "/A");
    // A visit from the middle cuts off what was ahead: only /A and /D remain, with the cursor on
    // index 1.
    visit("https://h5.pelora.example/D");
    EXPECT_EQ(history.logArray().size(), 2);
    EXPECT_EQ(history.cursor(), 1);
    EXPECT_FALSE(history.cursorCanGoForward());
}

TEST(VisitHistory, leadsBackFromAnotherSiteToThePageBeforeIt) {
    LQVisitHistoryLogger history;
    const auto visit = [&](const char* url) { history.logVisit(QUrl(url)); };
    visit("https://h5.pelora.example/A");
    EXPECT_FALSE(history.cursorCanGoBack());
    // Pages of another site aren't entries, but the history knows that the user is away. Going
    // back then leads to the entry under the cursor, /A, in one step however many pages were seen
    // there.
    visit("https://other.example/1");
    visit("https://other.example/2");
    EXPECT_TRUE(history.cursorCanGoBack());
    EXPECT_EQ(history.cursorGoBack()->path(), "/A");
    EXPECT_FALSE(history.cursorCanGoBack());
    visit("https://h5.pelora.example/B");
    history.cursorGoBack();
    visit("https://other.example/1"); // from A, with B still ahead of it
    // While away there is no way forward, but the excursion hasn't cut off /B: back on /A it can
    // be reached again.
    EXPECT_FALSE(history.cursorCanGoForward());
    EXPECT_EQ(history.cursorGoBack()->path(), "/A");
    EXPECT_EQ(history.cursorGoForward()->path(), "/B");
}

TEST_F(Containers, givesPagesTheClientsStyle) {
    // Sets the appearance explicitly, so that the result doesn't depend on the desktop the test
    // runs on.
    platform::SystemAppearance::instance().setOverride(false);
    open("plain");
    const QString value = "getComputedStyle(document.documentElement).getPropertyValue('%1')";
    // Used as a colour, the variable is resolved by the engine, which reports it as rgb however it
    // was written.
    EXPECT_EQ(run("document.body.style.color = 'var(--lq-ca0)', getComputedStyle(document.body).color"),
              "rgb(255, 65, 15)");
    EXPECT_EQ(run(value.arg("--lq-inset-top")), "80px");
    EXPECT_EQ(run(value.arg("--lq-dark")), "0");
    // A mark that a reload would wipe out: changing to dark has to restyle the page that is there.
    run("document.body.textContent = 'kept'");
    platform::SystemAppearance::instance().setOverride(true);
    EXPECT_EQ(run(value.arg("--lq-dark")), "1");
    EXPECT_EQ(run("document.body.textContent"), "kept");
    EXPECT_THAT(run("navigator.userAgent").toString().toStdString(), testing::HasSubstr(") "));
    EXPECT_TRUE(run("navigator.userAgent").toString().contains(" UlvoApp(PL-Mac/"));
    open("a"); // a new page is dark from the start
    EXPECT_EQ(run(value.arg("--lq-dark")), "1");
    platform::SystemAppearance::instance().setOverride(false);
}

TEST_F(Containers, letsTheEngineRestWhenPagesOutOfSightChangeColour) {
    // This page stays loaded out of sight while b is shown, and hears of the changes of colour
    // too.
    factory().selectMenuAction(address("a"), false);
    ASSERT_TRUE(shows("a"));
    open("b");
    for (const bool dark : {true, false, true, false}) {
        platform::SystemAppearance::instance().setOverride(dark);
        // A question to the page in sight between two changes, so that they don't simply follow
        // one another unseen by the engine.
        ASSERT_TRUE(run("1").toBool());
    }
    // With 0 the thread wasn't found, and the comparison below would hold without having measured
    // anything.
    ASSERT_GT(timesDrawn(), 0);
    // Compares the counts one second apart and repeats this until a second passes with fewer than
    // 10.
    EXPECT_TRUE(wait([] { // 60 in a second otherwise
        const int before = timesDrawn();
        wait([] { return false; }, 1000);
        return timesDrawn() - before < 10;
    }));
}

TEST_F(Containers, laysOtherSitesPagesBetweenTheBars) {
    platform::SystemAppearance::instance().setOverride(true);
    const QString colour = "getComputedStyle(document.documentElement).color";
    open("plain");
    // In dark mode the client's style gives its own pages a text colour other than black, which a
    // page of another site then has to lack.
    EXPECT_NE(run(colour), "rgb(0, 0, 0)");
    const int height = run("innerHeight").toInt();
    run("location.href = '" + address("plain", "localhost").toString() + "'");
    // The same page from another host loses more than 140 pixels of height to the bars; at a
    // height of 800 it would have to be below 660.
    EXPECT_TRUE(
        waitFor("location.hostname == 'localhost' && innerHeight < " + QString::number(height - 140)));
    EXPECT_EQ(run(colour), "rgb(0, 0, 0)");
    platform::SystemAppearance::instance().setOverride(false);
    open("a");
    // Back on a page of the service, the full height has to return.
    EXPECT_TRUE(waitFor("innerHeight == " + QString::number(height)));
}

TEST_F(Containers, goesBackAndForwardThroughPagesOnly) {
    // The frame loads a page of its own, which must not appear in the history.
    pages()["a"] = "<title>a</title><iframe src=/test/plain></iframe><a id=link href=/test/b>b</a>";
    const auto before = history().size();
    open("a");
    run("document.getElementById('link').click()");
    ASSERT_TRUE(shows("b")); // in place
    open("c");
    EXPECT_EQ(history().mid(before), (QStringList{"a", "b", "c"}));
    LQShell::sharedInstance().exec("lqcommand://container/back");
    ASSERT_TRUE(shows("b"));
    LQShell::sharedInstance().exec("lqcommand://container/back");
    ASSERT_TRUE(shows("a"));
    factory().goForward();
    ASSERT_TRUE(shows("b"));
    // Changes the title, so that shows("b") can come true only once the page has been loaded
    // again.
    run("document.title = 'old'");
    LQShell::sharedInstance().exec("lqcommand://refresh");
    ASSERT_TRUE(shows("b"));
    // Going back, going forward and refreshing move the cursor at most and add no entry.
    EXPECT_EQ(history().mid(before), (QStringList{"a", "b", "c"}));
    // Opened from b, which lies before c, so c is dropped.
    open("d");
    EXPECT_EQ(history().mid(before), (QStringList{"a", "b", "d"}));
}

TEST_F(Containers, keepsSidebarPagesAndOpensTheirLinksElsewhere) {
    pages()["home"] = "<title>home</title><a id=link href=/test/b>b</a><a id=self href='?again'>c</a>";
    const QUrl page = address("home");
    factory().setSidebar(sidebarOf(page));
    // The command only names a row; through the sidebar set above it ends in the factory's
    // selectMenuAction with the address of home.
    LQShell::sharedInstance().exec("lqcommand://tab?index=3&logHistory=1");
    ASSERT_TRUE(shows("home"));
    LQWebViewController* const home = factory().currentWebContainer();
    // A link to the sidebar page itself, with another query, stays in its container.
    run("document.getElementById('self').click()");
    ASSERT_TRUE(waitFor("location.search == '?again' && document.getElementById('link')"));
    // A link to any other page has to open in another container and leave the sidebar's one as it
    // is.
    run("document.getElementById('link').click()");
    ASSERT_TRUE(wait([&] { return factory().currentWebContainer() != home; }));
    ASSERT_TRUE(shows("b"));

    // A link to a sidebar page selects its row.
    run("location.href = '" + page.toString() + "'");
    ASSERT_TRUE(wait([&] { return factory().currentWebContainer() == home; }));
    // The query shows that the container came back with its page and wasn't loaded anew from the
    // row's address.
    EXPECT_EQ(run("location.search"), "?again"); // as it was left
    EXPECT_TRUE(home->isVisible());

    // Only the last ones are kept: there may be a hundred song lists.
    const QPointer<LQWebViewController> leftLongAgo = home;
    // Eight addresses that differ in their query count as eight pages, enough to push home out of
    // those kept.
    for (const char* list : {"?1", "?2", "?3", "?4", "?5", "?6", "?7", "?8"})
        factory().selectMenuAction(address("a").resolved(QUrl(list)), false);
    EXPECT_TRUE(wait([&] { return !leftLongAgo; }));
    // Its container is gone, so the page is loaded afresh.
    factory().selectMenuAction(page, false);
    EXPECT_TRUE(shows("home"));
}

TEST_F(Containers, showsOnlyPicturesOfTheImageFolder) {
    const QString folder = ImageFolder::path();
    // The second folder's path begins with the whole path of the first, so comparing beginnings
    // alone would let it pass.
    for (const QString& place : {folder, folder + "2"}) {
        QDir().mkpath(place);
        QImage picture(3, 3, QImage::Format_RGB32);
        picture.fill(Qt::red);
        ASSERT_TRUE(picture.save(place + "/a.png"));
    }
    // The link lies inside the folder, but the file it leads to doesn't.
    QFile::link(folder + "2/a.png", folder + "/link.png");
    QImage large(3000, 1500, QImage::Format_RGB32);
    large.fill(Qt::red);
    // JPEG data under the name of a PNG: the picture has to be recognised by its content.
    ASSERT_TRUE(large.save(folder + "/large.png", "JPEG"));
    open("plain");
    // Notes the width of each picture, or -1 if it fails, so every case ends with an entry to wait
    // for.
    run("var size = {}; function show(name, url) { const i = new Image; i.onload = () => size[name] = "
        "i.width;"
        "i.onerror = () => size[name] = -1; i.src = url; }");
    // %2F is an encoded slash, which the page's engine doesn't resolve as a step up. The "parent"
    // case reaches the second folder only as long as the first is called img.
    const std::pair<QString, QString> pictures[] = {{"inside", folder + "/a.png"},
                                                    {"large", folder + "/large.png"},
                                                    {"sibling", folder + "2/a.png"},
                                                    {"parent", folder + "/..%2Fimg2/a.png"},
                                                    {"link", folder + "/link.png"}};
    for (const auto& [name, path] : pictures)
        run("show('" + name + "', 'imgfile://" + path + "')");
    ASSERT_TRUE(waitFor("Object.keys(size).length == 5"));
    EXPECT_EQ(run("size.inside"), 3);
    // A picture 3000 wide arrives reduced to 1024.
    EXPECT_EQ(run("size.large"), 1024);
    // A width of 3 would be the red picture itself and -1 a failure; a refused picture is replaced
    // by a wider one.
    EXPECT_TRUE(
        run("[size.sibling, size.parent, size.link].every(width => width > 3)").toBool()); // the default

    LQShell::sharedInstance().exec(address("plain", "localhost").toString());
    ASSERT_TRUE(waitFor("location.hostname == 'localhost' && document.readyState == 'complete'"));
    run("const i = new Image; i.onload = () => window.width = i.width; i.src = 'imgfile://" + folder +
        "/a.png'");
    EXPECT_TRUE(waitFor("window.width > 3")) << "another site's page";
}

TEST_F(Containers, letNoPageHoldTheUserWithDialogs) {
    // Asks to be kept when it is being left and opens two dialogs while it loads.
    pages()["a"] = "<title>a</title><script>onbeforeunload = event => event.preventDefault();"
                   "var said = [confirm('x'), prompt('x')]</script>";
    open("a");
    // Both return at once, as if the user had dismissed them; otherwise the script would never
    // have finished.
    EXPECT_TRUE(run("said[0] === false && said[1] === null").toBool());
    QWidget* const page = factory().currentWebContainer()->webView()->providerWebView().focusProxy();
    QTest::mouseClick(page, Qt::LeftButton, {}, page->rect().center()); // without one it may be left anyway
    run("location.href = '/test/b'");
    EXPECT_TRUE(shows("b"));
}

TEST_F(Containers, takesInstalledFilesInsteadOfTheNetwork) {
    QImage cover(3, 3, QImage::Format_RGB32);
    cover.fill(Qt::red);
    QDir().mkpath(ImageFolder::path());
    ASSERT_TRUE(cover.save(ImageFolder::path() + "/b.png"));
    // The address of the test pages without its scheme, the form in which the prefix table below
    // names them.
    const std::string place = address("").toString(QUrl::RemoveScheme).toStdString();
    const std::string record = R"({"apps":{"test":{"v":"1","s":1}}})";
    // What the archive starts with: a table that assigns every page under this address to the app
    // "test", and the record of that app in version 1. Its files join them under test/1/.
    service::packages::Files shipped{
        {"h5-prefixes.gsc", R"({"v":"1","prefixes":{")" + place + R"(":{"*":"test"}}})"},
        {"h5-apps.gsc", record}};
    // The contents are chosen so that each way of loading leaves a trace: a colour for the style
    // sheet, a variable each for the script and the module, and shared for modules that import one
    // another by relative, absolute and computed names.
    const service::packages::Files files{
        {"installed", "<title>installed</title><link rel=stylesheet href=/test/s.css>"
                      "<script src=/test/s.js></script><script type=module src=/test/m.js>"
                      "</script><script type=module>import {one} from './one.js'; import two from './two.js';"
                      "window.shared = [one, ...await two()]</script><body>"},
        {"second", "<title>second</title>"},
        {"s.css", "body { color: rgb(1, 2, 3) }"},
        {"s.js", "var classic = 1"},
        {"m.js",
         "window.module = 1;"
         "window.LqHybrid = {_handleSuccessMessageFromNative: header => window.answered = header.ticket};"
         "location.href = 'lqhybrid://event/subscribe?eventName=Any&ticket=5'"},
        {"w.js", "postMessage(7)"},
        {"one.js", "export const one = {}"},
        {"two.js", "import{one}from'./one.js'; import {one as same} from \"/test/one.js\";"
                   "export default async () => [one, same, (await import(`./${'one'}.js`)).one]"},
        {"data.json", "{\"n\": 5}"}};
    for (const auto& [path, content] : service::packages::package(files, place))
        shipped["test/1/" + path] = content;
    const QTemporaryDir folder;
    const auto write = [&](const QString& path, const std::string& content) {
        QFile file(folder.filePath(path));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content.data(), qint64(content.size()));
    };
    write("preload.zip", service::packages::zip(shipped));
    // Every script is checked; one will turn out damaged.
    QDir(folder.path()).mkpath("cache/config");
    write("cache/config/pcommon.config", R"({"verifySampleRate":{"test":1}})");
    PlinthSettings settings;
    settings.rootFolder = folder.filePath("cache");
    settings.preloadArchive = folder.filePath("preload.zip");
    settings.certificate = QByteArray::fromStdString(service::packages::certificate());
    LQWebPreloadService::setup(settings);
    // Setting up returns before the archive is unpacked, and a page opened too early would come
    // from the network.
    ASSERT_TRUE(wait([] { return LQWebPreloadService::isResourceInstalled(address("installed")); }));

    const auto works = [] {
        return waitFor(
            "window.classic && window.module && getComputedStyle(document.body).color == 'rgb(1, 2, 3)'");
    };
    open("installed");
    EXPECT_TRUE(works());
    // The client adds this parameter to the address, so comparisons of the full address have to
    // expect it.
    EXPECT_EQ(run("location.href"), address("installed").toString() + "?stopLogHistory=0");
    // Although its content comes from disk, the page has the server's origin, on which its
    // requests and its history depend.
    EXPECT_EQ(run("origin"), QString::fromStdString(service().baseUrl()));
    run("const i = new Image; i.onload = () => window.cover = i.width; i.src = 'imgfile://" +
        ImageFolder::path() + "/b.png'");
    EXPECT_TRUE(waitFor("window.cover == 3"));
    // Modules that import one another are there once, whoever names them.
    EXPECT_TRUE(waitFor("window.answered == 5 && window.shared?.length == 4"));
    // One from the page itself and three from two.js make 4 entries. A second copy of the module
    // would export another object, and the set would hold 2.
    EXPECT_EQ(run("new Set(shared).size"), 1);
    // The query doesn't keep the installed file from being found.
    run("fetch('/test/data.json?x=1').then(r => r.json()).then(d => window.fetched = d.n)");
    EXPECT_TRUE(waitFor("window.fetched == 5"));
    // Its own history works as that of any page.
    run("window.parts = []; addEventListener('hashchange', () => parts.push(location.hash)); location.hash = "
        "'a'");
    run("location.hash = 'b'");
    EXPECT_TRUE(waitFor("parts.length == 2"));
    // A new address without a load. It has no fragment, so returning to it later notes an empty
    // string.
    run("history.pushState(1, '', '/test/pushed?x')");
    int changes = 2;
    // Each step has to reach the right address and fire hashchange once more, from the third up to
    // the sixth. The empty fragment of the last step explains the comma at the end of the joined
    // text.
    for (const auto& [go, place] : {std::pair("back", "installed?stopLogHistory=0#b"),
                                    {"back", "installed?stopLogHistory=0#a"},
                                    {"forward", "installed?stopLogHistory=0#b"},
                                    {"forward", "pushed?x"}}) {
        run(QString("history.%1()").arg(go));
        EXPECT_TRUE(waitFor(QString("location.href.endsWith('/test/%1')").arg(place))) << place;
        EXPECT_TRUE(waitFor(QString("parts.length == %1").arg(++changes))) << place;
    }
    EXPECT_EQ(run("parts.join()"), "#a,#b,#b,#a,#b,");
    // What only the page's own origin may give comes from there.
    pages()["w.js"] = "postMessage(7)";
    // The package holds this file too, but a worker's script is fetched from the server. It is the
    // single request so far, so everything before it came from the installed files.
    run("new Worker('/test/w.js').onmessage = message => window.worked = message.data");
    EXPECT_TRUE(waitFor("window.worked == 7"));
    EXPECT_EQ(service().requests("/test/").size(), 1);
    service().clearRequests();
    // Cleared so that only a real reload brings the title back.
    run("document.title = ''");
    factory().refresh();
    EXPECT_TRUE(shows("installed"));
    EXPECT_TRUE(service().requests("/test/").empty());
    run("location.href = '/test/second'");
    EXPECT_TRUE(shows("second"));
    run("history.back()");
    EXPECT_TRUE(shows("installed"));
    EXPECT_EQ(run("location.pathname"), "/test/installed");
    EXPECT_TRUE(works());

    // Changes the installed script behind the client's back. The three values tell the sources
    // apart: 1 is the intact file, 2 the damaged one and 3 the server's.
    write("cache/apps/test/1/s.js", "var classic = 2");
    pages()["s.js"] = "var classic = 3";
    // The added query makes it a new address, so the script already loaded isn't used again. The
    // damaged file is rejected, and the server is asked exactly once.
    run("const s = document.createElement('script'); s.src = '/test/s.js?again'; document.head.append(s)");
    EXPECT_TRUE(waitFor("window.classic == 3"));
    EXPECT_EQ(service().requests("/test/").size(), 1);
}
