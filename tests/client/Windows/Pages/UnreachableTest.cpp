#include "Pages/Container/UnreachablePageView.h"
#include "PagesFixture.h"
#include "Shell/HostedPages.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/HUD/LQSpinner.h"

class Unreachable : public PagesFixture {};

TEST_F(Unreachable, aPageIsOfferedAgain) {
    pages()["late"] = "<title>late</title>";
    const auto open = [](const QString& url) { LQShell::sharedInstance().exec(url); };
    const auto view = [] { return factory().currentWebContainer()->findChild<UnreachablePageView*>(); };

    service().setFault("/test/late", {.status = 503});
    open(address("late").toString());
    ASSERT_TRUE(wait([&] { return view() && view()->isVisible(); }));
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

    // One that is slow says that it is on its way.
    const auto spins = [] {
        const auto* const spinner = factory().currentWebContainer()->findChild<LQSpinner*>();
        return spinner && spinner->isVisible();
    };
    service().setFault("/test/slow", {.delay = std::chrono::seconds(1)});
    pages()["slow"] = "<title>slow</title>";
    open(address("slow").toString());
    EXPECT_TRUE(wait(spins));
    EXPECT_TRUE(waitFor("document.title == 'slow'"));
    EXPECT_TRUE(wait([&] { return !spins(); }));
}
