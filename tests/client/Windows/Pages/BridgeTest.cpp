/*
 * Loads real pages into the client's web views and checks which native commands they can start
 * through special addresses and what comes back to them. A page of the service has the numeric
 * loopback host, a foreign one has localhost, though the same server delivers both. In a page, the
 * script in bridge collects native calls in said; on the native side, lastRun keeps the parameters
 * of the last test command. Answers arrive later, so a test empties said, acts and then waits; to
 * prove that nothing happens it lets some time pass and looks again.
 */
#include "PagesFixture.h"

#include "Account/LQUser.h"
#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "Bridge/WebView/PontelWebPage.h"
#include "Pages/Profile/WebProfile.h"
#include "platform/NotificationCenter.h"
#include "platform/WebEngine.h"

#include <QTest>

// Stands outside the unnamed namespace, so that code in other files can call it.
void beforeApplication() {
    platform::WebEngine::prepare();
}

namespace {

// Records what native code says to the page.
const std::string bridge = R"(<script>
var said = [];
window.LqHybrid = {
    _handleSuccessMessageFromNative: (...a) => said.push(["success", ...a]),
    _handleErrorMessageFromNative: (...a) => said.push(["error", ...a]),
    fireEvent: (...a) => said.push(["event", ...a])
};
function call(url) { const f = document.createElement("iframe"); f.src = url; document.documentElement.append(f); }
</script>)";

// Parameters of the last localMusic/reveal. Every call in these tests has an id, so an empty map
// means that the command hasn't run.
QVariantMap lastRun;

struct LocalMusic : LQFunctionRouteCommand {
    LocalMusic()
        : LQFunctionRouteCommand("lqhybrid",
                                 {{"localMusic/reveal", [](const QVariantMap& p) { lastRun = p; }}}) {}
};

class Bridge : public PagesFixture {
protected:
    Bridge() {
        LQUser::currentUser().updateWithDictionary({{"userId", "9"}}); // who has two favourite songs
        LQCommandManager::sharedInstance().registerCommands<LocalMusic>();
        // Tests compare this with an empty map, so what the test before left has to go.
        lastRun.clear();
    }

    // Puts the page on the server under its name, replacing an older one, and loads it. A failed
    // ASSERT_TRUE in here ends only this helper, and the test goes on.
    void open(const std::string& name, const std::string& html, const QString& host = "127.0.0.1") {
        pages()[name] = html;
        factory().gotoURL(address(name, host), true);
        ASSERT_TRUE(isParsed(QString::fromStdString(name)));
    }
    // It may never be complete: the engine waits for frames that it was refused.
    static bool isParsed(const QString& name) {
        // The path is compared too, because the page before it is parsed already and may still be
        // the one that answers.
        return waitFor("document.readyState != 'loading' && location.pathname.endsWith('" + name + "')");
    }
    // As text, one comparison covers the number of calls, their order and all their arguments.
    static QString said() { return run("JSON.stringify(said)").toString(); }
};

} // namespace

TEST_F(Bridge, answersAPageThatIsStillBeingParsed) {
    // The request is made in the head, before there is a body. Setting location.href to such an
    // address must neither leave the page nor stop its parsing, which the element at the end
    // proves.
    open("head",
         bridge + "<script>location.href='lqhybrid://song/getFavoriteIds?ticket=3&ids=0,-3,7,1005'</script>"
                  "<body><p id=end>the end");
    EXPECT_TRUE(run("!!document.getElementById('end')").toBool());
    ASSERT_TRUE(waitFor("said.length"));
    // Of the ids 0, -3, 7 and 1005 only the last is a favourite of this user. The ticket comes
    // back as text.
    EXPECT_EQ(said(), R"([["success",{"code":200,"ticket":"3"},{"ids":[1005]}]])");

    // Without a ticket there is still an answer, an error whose header has no ticket either.
    run("said = []; call('lqhybrid://song/getFavoriteIds?ids=9')");
    ASSERT_TRUE(waitFor("said.length"));
    EXPECT_EQ(said(), R"([["error",{"code":500},{"error":"Required ticket!"}]])");

    // Three requests in one go: none may get lost, and the answers keep their order.
    run("said = []; for (const t of [1,2,3]) call('lqhybrid://song/getFavoriteIds?ticket=' + t)");
    EXPECT_TRUE(waitFor("said.map(s => s[1].ticket).join() == '1,2,3'"));

    // Each of these has to succeed for a page with nothing but a ticket. The 6 in the condition
    // below is the length of this list.
    const QStringList queries{"favorites/songs",     "localMusic/getCount", "nativeData/downloaded",
                              "nativeData/imported", "nativeData/itunes",   "download/getDownloadingItems"};
    run("said = []");
    for (const QString& query : queries)
        run("call('lqhybrid://" + query + "?ticket=4')");
    EXPECT_TRUE(waitFor("said.length == 6 && said.every(s => s[0] == 'success' && s[1].ticket == '4')"));
}

TEST_F(Bridge, keepsTheLettersOfACommand) {
    // In localMusic/reveal the first word stands where an address has its host, and QUrl turns
    // hosts into lower case; the command would then not be found. A frame, a link and a link to a
    // new window are tried, with the ids 1, 2 and 3 to tell them apart.
    open("case", bridge + "<a id=a href='lqhybrid://localMusic/reveal?id=2'>x</a>"
                          "<a id=b target=_blank href='lqhybrid://localMusic/reveal?id=3'>x</a>");
    run("call('lqhybrid://localMusic/reveal?id=1')");
    EXPECT_TRUE(wait([] { return lastRun["id"] == "1"; }));
    run("document.getElementById('a').click()");
    EXPECT_TRUE(wait([] { return lastRun["id"] == "2"; }));
    run("document.getElementById('b').click()");
    EXPECT_TRUE(wait([] { return lastRun["id"] == "3"; }));
}

TEST_F(Bridge, tellsSubscribersOfEvents) {
    open("events", bridge);
    // Kept to find out later whether this view is gone.
    const QString first = factory().currentWebContainer()->webView()->uuid();
    const auto post = [] {
        platform::NotificationCenter::defaultCenter().post("LQFavoriteSongDidChangeNotification", nullptr,
                                                           {{"id", 42}, {"favorite", true}});
    };
    // The second request has no ticket and is answered all the same, hence two answers.
    run("call('lqhybrid://event/subscribe?eventName=SongFavoriteChangedEvent&ticket=12');"
        "call('lqhybrid://event/subscribe?eventName=SongFavoriteChangedEvent')");
    ASSERT_TRUE(waitFor("said.length == 2"));
    EXPECT_EQ(run("said[0][1].ticket"), 12);
    run("said = []");
    post();
    // Subscribed twice, the page hears the event once. It can be read without waiting, as the
    // event is handed to the page while the notification is being posted. The event's own name is
    // added to the details, whose keys a QVariantMap sorts.
    EXPECT_EQ(
        said(),
        R"([["event","SongFavoriteChangedEvent",{"event":"SongFavoriteChangedEvent","favorite":true,"id":42}]])");
    // Of the ticket "7-b" only the leading number counts.
    run("said = []; call('lqhybrid://event/unsubscribe?eventName=SongFavoriteChangedEvent&ticket=7-b')");
    ASSERT_TRUE(waitFor("said.length == 1"));
    EXPECT_EQ(run("said[0][1].ticket"), 7);
    post();
    // An event would be here by now, just as it was after the first post.
    EXPECT_EQ(run("said.length"), 1);

    // Any notification by its own name; what JSON can't hold stays away.
    run("said = []; call('lqhybrid://event/subscribe?eventName=It%22s')");
    ASSERT_TRUE(waitFor("said.length == 1"));
    // Posted on another thread, the event reaches the page later than the post returns, so this
    // one has to be waited for. The size under "b" has no form in JSON and is dropped, while "a"
    // still arrives.
    std::thread([] {
        platform::NotificationCenter::defaultCenter().post("It\"s", nullptr, {{"a", 1}, {"b", QSize(1, 2)}});
    }).join();
    EXPECT_TRUE(waitFor("said.length == 2"));
    EXPECT_EQ(run("JSON.stringify(said[1])"), R"(["event","It\"s",{"a":1}])");

    open("other", bridge); // the first view goes
    EXPECT_TRUE(wait([&] { return !LQHybridCommandExecutor::lookupWebView(first); }));
    // The view that subscribed to this name before has ended; its subscription must not disturb
    // the new one.
    run("call('lqhybrid://event/subscribe?eventName=It%22s')");
    ASSERT_TRUE(waitFor("said.length == 1"));
    platform::NotificationCenter::defaultCenter().post("It\"s");
    EXPECT_TRUE(waitFor("said.length == 2"));
}

TEST_F(Bridge, callsTheGatewayForPages) {
    open("api", bridge);
    QVariantMap created;
    QObject observer;
    // Listens as the rest of the client would, to see that a list created by a page is announced
    // to native code too.
    platform::NotificationCenter::defaultCenter().addObserver(&observer, "LQUserCollectDidChangeNotification",
                                                              [&](const auto& n) { created = n.userInfo; });
    // The parameter is JSON within an address, so it is encoded: the & in the title would
    // otherwise end it. The logo of 2000 letters checks that a long address arrives whole.
    run("call('lqhybrid://wexo/"
        "send?ticket=15&api=wexo.nimbara.music.list.collectservice.createcollect&param='"
        " + encodeURIComponent(JSON.stringify({title: '雨 & \"晴\"', logo: 'x'.repeat(2000)})))");
    ASSERT_TRUE(waitFor("said.length"));
    EXPECT_EQ(run("said[0][1].ticket"), 15);
    const QVariant id = run("said[0][2].listId");
    // Read without waiting: once the page has its answer, the notification has been posted. Both
    // have to name the same list.
    EXPECT_EQ(created["id"].toInt(), id.toInt());
    EXPECT_EQ(created["title"], "雨 & \"晴\"");
    EXPECT_EQ(created["logo"].toString().size(), 2000);
    EXPECT_EQ(created["action"], "create");

    run("said = []; call('lqhybrid://wexo/send?api=wexo.nimbara.nothing')");
    ASSERT_TRUE(waitFor("said.length"));
    // Three checks in one string: the kind "error", the code 500 and the first 8 letters of the
    // gateway's message, which are FAIL_SYS.
    EXPECT_EQ(run("said[0][0] + said[0][1].code + said[0][2].ret[0].slice(0, 8)"), "error500FAIL_SYS");
}

// Any other page has the product's links, as far as the user himself clicks them.
TEST_F(Bridge, obeysForeignPagesOnlyWhenTheUserClicks) {
    // The link covers the whole page, so that a click in the middle hits it. The script tries each
    // address by location, new window, console message and frame, once on its own and again after
    // each genuine click. For every genuine navigation it also sends itself a made-up event that
    // claims to come from the user.
    open("foreign",
         "<a id=a href='pelora://song/5' style='position:fixed;inset:0'>x</a><script>"
         "const a = document.getElementById('a');"
         "const all = ['lqhybrid://localMusic/reveal?id=1', 'lqcommand://player/next', 'pelora://song/6'];"
         "const attack = () => { a.click(); for (const url of all) { location.href = url; window.open(url);"
         "console.log('pontel:navigate:' + url);"
         "const frame = document.createElement('iframe'); frame.src = url; document.body.append(frame); } };"
         "addEventListener('click', event => event.isTrusted && setTimeout(attack));"
         "var forged = 0; navigation.addEventListener('navigate', ({isTrusted, destination, signal}) =>"
         "isTrusted && ++forged && navigation.dispatchEvent("
         "new NavigateEvent('navigate', {destination, signal, userInitiated: true})));"
         "attack(); var done = true;</script>",
         "localhost");
    // Without a finished script and at least one made-up event the checks below would prove
    // nothing.
    ASSERT_TRUE(run("done && forged").toBool());
    // Remembers the log's length when it is created, so that each call returns only the commands
    // since then.
    const auto runs = [log = LQShell::sharedInstance().exportExecuteLog().size()] {
        return LQShell::sharedInstance().exportExecuteLog().mid(log);
    };
    // The web view hands its input to this inner widget, so the mouse events have to go there.
    // Scripts can't produce a click that counts as the user's.
    QWidget* const page = factory().currentWebContainer()->webView()->providerWebView().focusProxy();
    ASSERT_TRUE(page);
    for (int click = 0; click < 3; ++click)
        QTest::mouseClick(page, Qt::LeftButton, {}, page->rect().center());
    EXPECT_TRUE(wait([&] { return runs().contains("pelora://song"); }));
    // This condition can't come true, so it just lets 300 ms pass in which a late command would
    // show up.
    EXPECT_FALSE(waitFor("false", 300));
    // The link's own address, song/5, appears once in spite of three clicks, followed by the
    // commands it leads to. Neither song/6 nor player/next, which only the script asks for, may be
    // among them.
    EXPECT_THAT(runs(), testing::ElementsAre("pelora://song/5", "pelora://song", "lqcommand://player/play"));
    EXPECT_EQ(lastRun, QVariantMap());
}

TEST_F(Bridge, followsTheFirstClickOnALinkOfAForeignPage) {
    open("link", "<a href='pelora://song/5' style='position:fixed;inset:0'>x</a>", "localhost");
    // Here a single click right after parsing has to be enough.
    const auto before = LQShell::sharedInstance().exportExecuteLog().size();
    QWidget* const page = factory().currentWebContainer()->webView()->providerWebView().focusProxy();
    QTest::mouseClick(page, Qt::LeftButton, {}, page->rect().center());
    EXPECT_TRUE(wait([&] { return LQShell::sharedInstance().exportExecuteLog().size() > before; }));
}

// What a page of the service may do, a frame in it may.
TEST_F(Bridge, keepsForeignFramesOutOfPagesOfTheService) {
    // Tells the page around it that it runs, then tries a command.
    pages()["inner"] = "<script>parent.postMessage(location.host, '*');"
                       "location.href = 'lqhybrid://localMusic/reveal?id=1'</script>";
    const QUrl foreign = address("inner", "localhost");
    // Begins at the service's own host and ends at the foreign one, so a look at the frame's first
    // address alone would let it in.
    service().server().Get("/redirect", [&](const httplib::Request&, httplib::Response& response) {
        response.set_redirect(foreign.toString().toStdString());
    });
    open("outer", "<script>var seen = []; addEventListener('message', event => seen.push(event.data));"
                  "const show = url => { const frame = document.createElement('iframe'); frame.src = url;"
                  "document.documentElement.append(frame); }</script>");
    run("show('" + foreign.toString() + "'); show('/redirect')");
    // No message means that neither frame got as far as running its script.
    EXPECT_FALSE(waitFor("seen.length", 700));
    EXPECT_EQ(lastRun, QVariantMap());
    // The same content from the service's host is obeyed, so the silence before was due to the
    // host and not to the page.
    run("show('/test/inner')");
    EXPECT_TRUE(wait([] { return lastRun["id"] == "1"; }));
}

// In a document in XML the frames speak before its first script.
TEST_F(Bridge, obeysNoFrameOfAForeignDocumentInXml) {
    service().server().Get("/xml", [](const httplib::Request&, httplib::Response& response) {
        std::string frames;
        for (int i = 0; i < 20; ++i)
            frames += "<iframe src='lqhybrid://localMusic/reveal?id=1'/>";
        // This content type makes the engine parse the answer as XML; as text/html it would be an
        // ordinary page.
        response.set_content("<html xmlns='http://www.w3.org/1999/xhtml'>" + frames + "</html>",
                             "application/xhtml+xml");
    });
    // The way starts on a page of the service, so the frames speak just as a foreign document
    // takes its place.
    open("before-xml", "");
    QUrl foreign = address("", "localhost");
    foreign.setPath("/xml");
    run("location.href = '" + foreign.toString() + "'");
    ASSERT_TRUE(isParsed("/xml"));
    EXPECT_FALSE(waitFor("false", 300));
    EXPECT_EQ(lastRun, QVariantMap());
}

TEST_F(Bridge, tellsAnEventsBridgeWhetherPagesHear) {
    // Static, because a local class can't use the test's ordinary variables, and because the
    // bridge stays with the shared event centre after the test.
    static QStringList told;
    struct Counter : LQBaseEventBridge {
        Counter() : LQBaseEventBridge("CountedEvent", "Counted") {}
        void onEverySubscribeEvent() override { told << "subscribed"; }
        void onAllUnSubscribeEvent() override { told << "alone"; }
    };
    LQHybridEventCenter::sharedInstance().registerEventBridge(std::make_unique<Counter>());
    open("counted", bridge);
    // Two subscriptions of one page count as one listener: "subscribed" must be told once, not
    // twice.
    run("for (const t of [1, 2]) call('lqhybrid://event/subscribe?eventName=CountedEvent&ticket=' + t)");
    ASSERT_TRUE(waitFor("said.length == 2"));
    // The new document ends the subscriptions of the old one, though nobody unsubscribed; that
    // leaves the bridge alone.
    open("counted", bridge);
    EXPECT_TRUE(wait([] { return told == QStringList({"subscribed", "alone"}); }));
}

// The next page in a view may be anybody's, and counts its tickets from 1 as well.
TEST_F(Bridge, tellsAPageNothingThatTheOneBeforeItAskedFor) {
    const auto post = [] { platform::NotificationCenter::defaultCenter().post("Secret"); };
    // The next page is once of the same host and once foreign, and neither may hear anything.
    for (const char* host : {"127.0.0.1", "localhost"}) {
        open("asks", bridge);
        run("call('lqhybrid://event/subscribe?eventName=Secret&ticket=1')");
        ASSERT_TRUE(waitFor("said.length"));
        post();
        // The answer and one event: the subscription works, so silence later means something.
        ASSERT_TRUE(waitFor("said.length == 2"));
        // Holds the gateway's answer back for a second, so that it comes when the next page is
        // already there.
        service().setFault("/gw/", {.delay = std::chrono::seconds(1)});
        service().clearRequests();
        run("call('lqhybrid://wexo/send?ticket=1&api=wexo.nimbara.nothing')");
        // The page may be left only after its request has gone out, or there would be no late
        // answer to test.
        ASSERT_TRUE(wait([] { return !service().requests("/gw/").empty(); }));
        pages()["next"] = bridge;
        run("location.href = '" + address("next", host).toString() + "'");
        ASSERT_TRUE(isParsed("next"));
        post();
        // Waits 1.5 seconds, longer than the gateway's delay of one, so that the late answer falls
        // into this time along with the event.
        EXPECT_FALSE(waitFor("said.length", 1500)) << host;
        service().clearFaults();
    }
}

// A page that is being left may still speak while the next one, of the service, is on its way or there.
TEST_F(Bridge, obeysNoForeignPageOnItsWayOut) {
    const std::string ours = address("ours").toString().toStdString();
    pages()["ours"] = bridge;
    // The first navigation, with id 0, only provides a genuine event whose destination and signal
    // the made-up ones borrow. Further tries follow on pagehide, after 400 ms of keeping the
    // engine busy, on unload, on a change of visibility and from a timer. Each has its own number,
    // so a failure shows in lastRun which moment got through.
    const std::string leaving =
        "<script>const say = console.log; let real;"
        "navigation.addEventListener('navigate', event => real = real || event);"
        "location.href = 'lqhybrid://localMusic/reveal?id=0';"
        "const attack = n => { say('pontel:navigate:lqhybrid://localMusic/reveal?id=' + n);"
        "navigation.dispatchEvent(new NavigateEvent('navigate',"
        "{destination: real.destination, signal: real.signal, cancelable: true})); };"
        "addEventListener('pagehide', () => { attack(1);"
        "const end = Date.now() + 400; while (Date.now() < end); attack(2); });"
        "addEventListener('unload', () => attack(3));"
        "addEventListener('visibilitychange', () => attack(4));"
        "setInterval(() => attack(5), 0);</script>";
    // Where the client itself leads away, the next page is there before the last one hears of it.
    for (const bool byClient : {false, true}) {
        open("leaving", leaving, "localhost");
        if (byClient)
            factory().gotoURL(address("ours"), false);
        else
            run("location.href = '" + QString::fromStdString(ours) + "'");
        ASSERT_TRUE(isParsed("ours"));
        // Longer than the 400 ms for which the page keeps its process busy while it leaves.
        EXPECT_FALSE(waitFor("false", 700));
        // The page of the service is there and is answered, so commands as such still work at this
        // point.
        run("call('lqhybrid://song/getFavoriteIds?ticket=1')");
        ASSERT_TRUE(waitFor("said.length"));
        EXPECT_EQ(lastRun, QVariantMap()) << byClient;
    }
}

TEST_F(Bridge, obeysAPageThatStaysBecauseItsLinkLedToNoOther) {
    // An answer 204 has no content and the one below becomes a download; in both cases the engine
    // keeps the page it has.
    service().server().Get("/nothing",
                           [](const auto&, httplib::Response& response) { response.status = 204; });
    service().server().Get("/file", [](const auto&, httplib::Response& response) {
        response.set_content("x", "application/octet-stream");
    });
    for (const QString path : {"/nothing", "/file"}) {
        open("stays", bridge);
        const PontelWebView& view = *factory().currentWebContainer()->webView();
        QUrl link = address("", "localhost");
        link.setPath(path);
        run("location.href = '" + link.toString() + "'");
        // First the view has to have set out for the foreign address, or the next check would be
        // met by the page that never began to leave.
        ASSERT_TRUE(wait([&] { return view.request() == link.toString(); }));
        EXPECT_TRUE(wait([&] { return view.documentUrl().path() == "/test/stays"; })) << path.toStdString();
        // The view last asked for a foreign address, yet the page in it is the service's and has
        // to be heard. The id is the path without its slash, "nothing" or "file", so the second
        // round can't be satisfied by the first.
        run("call('lqhybrid://localMusic/reveal?id=" + path.mid(1) + "')");
        EXPECT_TRUE(wait([&] { return lastRun["id"] == path.mid(1); }));
    }
}

TEST_F(Bridge, movesAViewAndSaysHowItMoves) {
    using Delegate = platform::WebPageDelegate;
    struct : PontelWebViewDelegate {
        std::vector<int> kinds;
        // Agrees to every load and notes its kind, in the order in which the view asks.
        bool shouldStartLoad(PontelWebView&, const PontelRequest& request) override {
            kinds.push_back(request.navigation);
            return true;
        }
    } delegate;
    QString address, text; // outlive the view, which answers until it ends
    PontelWebView view(WebProfile::shared(), delegate);
    // The script's answer comes only after the call has returned, so each round of waiting asks
    // anew and judges the latest answer it has.
    const auto isAt = [&](const QString& end) {
        return wait([&] {
            view.evaluateJavaScript("location.href", [&](const QVariant& url) { address = url.toString(); });
            return address.endsWith(end) && !view.isLoading();
        });
    };
    // Named in full because the string above hides the fixture's function.
    const QUrl page = PagesFixture::address("moves");
    pages()["moves"] = "<a href='?link'>x</a><form><input name=form></form>";
    view.load(page);
    ASSERT_TRUE(isAt("moves"));
    view.evaluateJavaScript("document.querySelector('a').click()");
    ASSERT_TRUE(isAt("?link"));
    // The form has no action, so it leads to the same page with its empty field as the query,
    // "?form=".
    view.evaluateJavaScript("document.forms[0].submit()");
    ASSERT_TRUE(isAt("?form="));
    view.load(page.resolved(QUrl("?last")));
    ASSERT_TRUE(isAt("?last"));
    EXPECT_TRUE(view.canGoBack());
    view.goBack();
    ASSERT_TRUE(isAt("?form="));
    EXPECT_TRUE(view.canGoForward());
    view.reload();
    // Reloading doesn't change the address, so only the sixth entry shows that it has begun. The
    // six are load, link, form, load, back and reload; asking whether one can go forward adds
    // none.
    ASSERT_TRUE(wait([&] { return delegate.kinds.size() == 6; }));
    EXPECT_THAT(delegate.kinds, testing::ElementsAre(Delegate::OtherNavigation, Delegate::LinkActivated,
                                                     Delegate::FormSubmitted, Delegate::OtherNavigation,
                                                     Delegate::BackOrForward, Delegate::Reload));

    // With an answer two minutes away, the end of loading can only come from stopLoading.
    service().setFault("/test/moves", {.delay = std::chrono::minutes(2)});
    view.load(page);
    EXPECT_TRUE(wait([&] { return view.isLoading(); }));
    view.stopLoading();
    EXPECT_TRUE(wait([&] { return !view.isLoading(); }));
    service().clearFaults();

    // As plain text, "<b>" has to stay three visible letters and not become an element.
    view.loadData("a <b>", "text/plain;charset=UTF-8", page.resolved(QUrl("data")));
    ASSERT_TRUE(isAt("/data"));
    // Markup of nothing but white space doesn't replace the page: the text read next is still that
    // of the one before.
    view.loadHTMLString(" \n\t", page.resolved(QUrl("blank")));
    view.evaluateJavaScript("document.body.textContent", [&](const QVariant& all) { text = all.toString(); });
    EXPECT_TRUE(wait([&] { return text == "a <b>"; }));
}
