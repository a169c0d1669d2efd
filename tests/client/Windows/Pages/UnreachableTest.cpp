/*
 * Checks that pages survive killed renderer processes and a script that never ends, and that
 * failed or slow loads lead to a retry. Helpers walk /proc to find the renderers below this test,
 * so it needs Linux. Pages come from pages() or HostedPages, and setFault() spoils a path until
 * the fault is cleared or replaced. Loading is asynchronous, so the tests poll with wait() and
 * waitFor() before they go on.
 */
#include "Pages/Container/UnreachablePageView.h"
#include "PagesFixture.h"
#include "Shell/HostedPages.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/HUD/LQSpinner.h"

#include <QDir>
#include <QFile>
#include <csignal>
#include <unistd.h>

class Unreachable : public PagesFixture {};

namespace {

// A process may end before its file is read; the empty result then makes isOurs() false and
// matches no renderer.
QByteArray processFile(int id, const char* name) {
    QFile file(QString("/proc/%1/%2").arg(id).arg(name));
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

bool isOurs(int id) {
    while (id > 1 && id != getpid()) {
        const QByteArray state = processFile(id, "stat");
        // The command name stands in parentheses and may itself hold spaces or a ')', so fields
        // are counted from the last one. In "42 (a b) S 17 ..." the rest is "S 17 ..." and
        // value(1) is 17. An empty file gives 0, which ends the climb.
        id = state.mid(state.lastIndexOf(')') + 2).split(' ').value(1).toInt(); // its parent
    }
    return id == getpid();
}

// Those of this test alone.
int killPages() {
    int killed = 0;
    // Entries that are no number, such as "self", convert to 0 and are passed over.
    for (const QString& name : QDir("/proc").entryList(QDir::Dirs)) {
        const int id = name.toInt();
        if (id > 0 && isOurs(id) && processFile(id, "cmdline").contains("--type=renderer"))
            killed += kill(id, SIGKILL) == 0;
    }
    return killed;
}

} // namespace

// The system takes pages' processes first when memory runs short.
TEST_F(Unreachable, pagesOutliveTheirProcesses) {
    // The address is checked as well, since main.ready alone could also hold for the page that is
    // being left.
    const auto works = [](const char* page) {
        return waitFor(
            QString("location.pathname.includes('/%1/') && document.querySelector('main.ready')").arg(page));
    };
    const auto isOffered = [] { return factory().currentWebContainer()->isUnreachable(); };
    factory().selectMenuAction(HostedPages::page("recentplay"), true);
    ASSERT_TRUE(works("recentplay"));
    factory().gotoURL(HostedPages::page("toplist"), true);
    ASSERT_TRUE(works("toplist"));
    // Taken before the loss: a page that reloads by itself must not count as another visit.
    const auto visits = factory().visitHistory().logArray().size();

    ASSERT_TRUE(killPages());
    run("1"); // hears of it
    EXPECT_TRUE(works("toplist")) << "comes back by itself";
    EXPECT_EQ(factory().visitHistory().logArray().size(), visits);
    // The page came back by itself after the first loss; after this second one the container has
    // to report it as unreachable.
    ASSERT_TRUE(killPages());
    ASSERT_TRUE(wait(isOffered)) << "but not for ever";
    factory().refresh();
    EXPECT_TRUE(works("toplist"));
    EXPECT_TRUE(wait([&] { return !isOffered(); }));
    factory().selectMenuAction(HostedPages::page("recentplay"), true);
    EXPECT_TRUE(works("recentplay")) << "died out of sight";
    factory().gotoURL(HostedPages::page("index"), true);
    EXPECT_TRUE(works("index"));
}

// They share a process with it.
TEST_F(Unreachable, pagesOutliveAnEndlessScript) {
    const auto works = [] { return waitFor("document.querySelector('main.ready')"); };
    factory().selectMenuAction(HostedPages::page("recentplay"), true);
    ASSERT_TRUE(works());
    pages()["endless"] = "<title>endless</title>";
    factory().gotoURL(address("endless"), true);
    ASSERT_TRUE(waitFor("document.title == 'endless'"));
    // The timer moves the loop into a later task, so the script given to run() ends before the
    // page hangs.
    run("setTimeout(() => { for (;;); })");

    factory().selectMenuAction(HostedPages::page("recentplay"), true);
    bool cameBack = false;
    // Context of the connection below. It is destroyed before cameBack, which the lambda writes
    // to, and so cuts the connection in time.
    const QObject here;
    QObject::connect(factory().currentWebContainer()->webView(), &PontelWebView::documentChanged, &here,
                     [&] { cameBack = true; });
    ASSERT_TRUE(wait([&] { return cameBack; }, 60'000));
    EXPECT_TRUE(works());
}

TEST_F(Unreachable, aPageIsOfferedAgain) {
    pages()["late"] = "<title>late</title>";
    const auto open = [](const QString& url) { LQShell::sharedInstance().exec(url); };
    // Looked up anew at each call, because the current container can change; null while it has no
    // such child.
    const auto view = [] { return factory().currentWebContainer()->findChild<UnreachablePageView*>(); };

    service().setFault("/test/late", {.status = 503});
    open(address("late").toString());
    ASSERT_TRUE(wait([&] { return view() && view()->isVisible(); }));
    // The fault has to go before the click, or the retry would meet the same 503.
    service().clearFaults();
    view()->findChild<LQPrimaryButton*>()->click();
    EXPECT_TRUE(wait([&] { return !view()->isVisible(); }));
    EXPECT_TRUE(waitFor("document.title == 'late'"));

    // So is one that came without its scripts, and would stay white.
    service().setFault("/app/PeloraDesktop/H5App/shared/", {.status = 503});
    open(HostedPages::page("toplist").toString());
    ASSERT_TRUE(wait([&] { return view() && view()->isVisible(); }));
    service().clearFaults();
    view()->findChild<LQPrimaryButton*>()->click();
    EXPECT_TRUE(waitFor("window.LqHybrid"));
    EXPECT_TRUE(wait([&] { return !view()->isVisible(); }));

    // The sidebar's pages stay; a failed one is tried again when it is chosen again.
    service().setFault("/app/PeloraDesktop/H5App/playlist/", {.status = 503});
    factory().selectMenuAction(HostedPages::page("playlist"), true);
    ASSERT_TRUE(wait([&] { return view() && view()->isVisible(); }));
    service().clearFaults();
    factory().selectMenuAction(HostedPages::page("playlist"), true);
    EXPECT_TRUE(wait([&] { return !view()->isVisible(); }));

    open("http://127.0.0.1:1234/nobody/listens");
    EXPECT_TRUE(wait([&] { return view() && view()->isVisible(); }));
    // A command that the page runs is refused by the client, which is no failure.
    open(address("late").toString());
    ASSERT_TRUE(waitFor("document.title == 'late'"));
    run("location.href = 'lqcommand://system/unheard'");
    EXPECT_FALSE(view()->isVisible());

    // One that is slow says that it is on its way, and no longer that it failed.
    const auto spins = [] {
        const auto* const spinner = factory().currentWebContainer()->findChild<LQSpinner*>();
        return spinner && spinner->isVisible();
    };
    // A widget is visible only when its ancestors are, so the button stands for the view as well.
    const auto saysItFailed = [&] { return view() && view()->findChild<LQPrimaryButton*>()->isVisible(); };
    pages()["slow"] = "<title>slow</title>";
    // The delay leaves a second in which the spinner can be seen before the failure arrives.
    service().setFault("/test/slow", {.delay = std::chrono::seconds(1), .status = 503});
    open(address("slow").toString());
    ASSERT_TRUE(wait(saysItFailed));
    factory().refresh();
    EXPECT_TRUE(wait(spins));
    EXPECT_FALSE(saysItFailed());
    EXPECT_TRUE(wait(saysItFailed));
    EXPECT_FALSE(spins());
    // This replaces the fault: the delay stays, the 503 goes, and the page arrives late but whole.
    service().setFault("/test/slow", {.delay = std::chrono::seconds(1)});
    factory().refresh();
    EXPECT_TRUE(wait(spins));
    EXPECT_TRUE(waitFor("document.title == 'slow'"));
    EXPECT_TRUE(wait([&] { return !spins(); }));
}
