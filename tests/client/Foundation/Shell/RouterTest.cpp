/*
 * Sends links through the shared shell and looks at what arrives in the providers, which append
 * their parameters to one list. On the way a link may be rewritten into a registered command, or
 * held back behind the sign-in command. The command manager, the rewrite chain and the shell are
 * shared instances, so registrations and rules outlive a test; the fixture adds its own again each
 * time and resets the list and the sign-in state. The remaining tests call the URL parser, the
 * flags, the rewrite chain and the host check directly.
 */
#include "Shell/Command/LQCommandManager.h"
#include "Shell/HostedPages.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Shell/Provider/ShellCommands.h"
#include "Shell/Rewrite/LQRewriteChain.h"
#include "Shell/Valve/LQValves.h"
#include "SystemOpener.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Global because the manager creates the providers and the tests hold no pointer to them. Tests
// that loop clear it themselves between passes.
QList<QVariantMap> runs; // what reached the providers below

struct Recorder : LQStaticCommand {
    void exec(const QVariantMap& param) override { runs << param; }
};

// A type of its own, so that a cast can tell which registration a lookup found.
struct SongRecorder : Recorder {};

// Asks for a signed-in user by itself, without a _login parameter in the link.
struct NeedsUser : Recorder {
    bool accessNeedAuthority() const override { return true; }
};

// Several commands of one provider.
struct Routes : LQFunctionRouteCommand {
    Routes() : LQFunctionRouteCommand("debug", {{"env/show", [](const QVariantMap&) {}}}) {}
};

// Serves as both the configuration and the service it hands out. The state is static because
// authorityService() makes a new object on each call, and the tests must be able to switch them
// all.
struct SignIn : LQMacPipelineConfiguration, LQAuthorityService {
    static inline bool signedIn = false;
    QString loginCommand() const override { return "lqcommand://signIn"; }
    bool isLogin() const override { return signedIn; }
    std::unique_ptr<LQAuthorityService> authorityService() const override {
        return std::make_unique<SignIn>();
    }
};

class Router : public testing::Test {
protected:
    Router() {
        auto& manager = LQCommandManager::sharedInstance();
        manager.registerCommand<Recorder>("lqcommand://Foo/Bar");
        manager.registerCommand<Recorder>("lqcommand://tab");
        manager.registerCommand<SongRecorder>("pelora://song");
        manager.registerCommand<NeedsUser>("lqcommand://song/addToCollect");
        manager.registerCommand<Recorder>("lqcommand://signIn");
        LQRewriteChain::sharedInstance().addRules(
            {{"pelora://song/(\\d+)", "pelora://song?id=$1", "pelora"}});
        shell_.configPipeline(std::make_unique<SignIn>());
        SignIn::signedIn = false;
        runs.clear();
    }

    LQShell& shell_ = LQShell::sharedInstance();
};

} // namespace

TEST_F(Router, cutsACommandIntoAliasAndParameters) {
    // The fragment #x ends up in no parameter, but _originalAlias keeps the link as it was given.
    shell_.exec("lqcommand://tab?index=2&logHistory=1#x");
    ASSERT_EQ(runs.size(), 1);
    EXPECT_EQ(runs[0], (QVariantMap{{"index", "2"},
                                    {"logHistory", "1"},
                                    {"_alias", "lqcommand://tab"},
                                    {"_originalAlias", "lqcommand://tab?index=2&logHistory=1#x"},
                                    {"_accessPoint", "exec:"}}));

    // Passed parameters fill in what the link lacks: extra arrives, index stays "2", and a passed
    // _alias is replaced by the real one. The alias is reported in the caller's spelling although
    // the lookup ignores case.
    shell_.exec("LQCommand://Tab?index=2", {{"index", 3}, {"extra", 4}, {"_alias", "forged"}});
    EXPECT_EQ(runs[1]["index"], "2"); // the URL wins
    EXPECT_EQ(runs[1]["extra"], 4);
    EXPECT_EQ(runs[1]["_alias"], "LQCommand://Tab");
    EXPECT_EQ(runs[1]["_accessPoint"], "exec:param:");

    // None of these finds a command; even a trailing slash makes a different alias.
    for (const char* nothing : {"lqcommand://tab/", "", "  ", "file:///lqcommand://tab", "lqcommand://none"})
        shell_.exec(nothing);
    EXPECT_EQ(runs.size(), 2);
}

TEST(CommandURL, keepsOnlyWholePairs) {
    // Dropped are a (no value), =b (no name), c (no equals sign), d (two equals signs) and f (a
    // broken escape). Of two x the later wins, and a plus sign stays a plus sign.
    const auto url = LQCommandURL::parse("lqcommand://x?a=&=b&c&d=1=2&e=%20&f=%zz&x=1&x=2&p=a+b");
    EXPECT_EQ(url->parameters, (QVariantMap{{"e", " "}, {"x", "2"}, {"p", "a+b"}}));
    EXPECT_EQ(LQCommandURL::parse("pelora://search?query=远山 1")->parameters["query"], "远山 1");
}

TEST(CommandURL, readsFlags) {
    // The blank, the sign and the zeros in " +007" do not hide the 7, whereas "000" has nothing
    // but zeros and "n1" starts with a letter.
    for (const QVariant& yes : QVariantList{"1", "YES", " +007", "true", 2, true})
        EXPECT_TRUE(LQFlag(yes)) << yes.toString().toStdString();
    for (const QVariant& no : QVariantList{"0", "NO", "", "n1", "000", 0, QVariant()})
        EXPECT_FALSE(LQFlag(no)) << no.toString().toStdString();
}

TEST_F(Router, rewritesLinksOfTheProduct) {
    // The id from the path beats the id=9 in the query. The pattern has no end anchor, so /extra
    // does not prevent a match and is left out of the result.
    const std::pair<const char*, const char*> cases[] = {{"pelora://song/123?id=9&from=push", "123"},
                                                         {"pelora://song/123/extra", "123"}};
    for (const auto& [link, id] : cases) {
        runs.clear();
        shell_.exec(link);
        ASSERT_EQ(runs.size(), 1) << link;
        EXPECT_EQ(runs[0]["_alias"], "pelora://song");
        EXPECT_EQ(runs[0]["id"], id);
    }
    shell_.exec("pelora://song/123?from=push");
    EXPECT_EQ(runs.last()["from"], "push");
    runs.clear();
    // The pattern wants digits, so this link is not rewritten, and no command is registered under
    // it as it stands.
    shell_.exec("pelora://song/abc");
    EXPECT_TRUE(runs.isEmpty());
    EXPECT_FALSE(shell_.canRewrite("https://h5.pelora.example/song/1"));
}

TEST(Rewrite, fillsRequiredAndOptionalParameters) {
    auto& chain = LQRewriteChain::sharedInstance();
    // $Query.item is required: without it there is no rewrite at all. $!Query.coupon is optional
    // and its parameter disappears when missing. The scheme "SHOP" also serves links written in
    // small letters.
    chain.addRules({{"^shop://buy", "lqcommand://buy?item=$Query.item&coupon=$!Query.coupon", "SHOP"}});
    EXPECT_FALSE(chain.rewrite("shop://buy"));
    EXPECT_EQ(chain.rewrite("shop://buy?item=3")->param, (QVariantMap{{"item", "3"}}));
    EXPECT_EQ(chain.rewrite("shop://buy?item=3&coupon=x")->param,
              (QVariantMap{{"item", "3"}, {"coupon", "x"}}));
}

TEST(Rewrite, triesRulesInUseLastOnceTheyAreAddedAgain) {
    auto& chain = LQRewriteChain::sharedInstance();
    const QList<LQRewriteRule> rules{{"^shop://", "lqcommand://first", "shop"},
                                     {"^shop://b", "lqcommand://second", "shop"}};
    chain.addRules(rules);
    for (const char* output : {"lqcommand://first", "lqcommand://first"})
        EXPECT_EQ(chain.rewrite("shop://buy")->output, output);
    chain.addRules(rules);
    EXPECT_EQ(chain.rewrite("shop://buy")->output, "lqcommand://second");
}

TEST_F(Router, signsInFirstWhereNeeded) {
    // The two ways to require a sign-in: a flag in the link, and a provider that asks for it.
    for (const QString command :
         {"lqcommand://tab?index=2&_login=1", "lqcommand://song/addToCollect?index=2"}) {
        runs.clear();
        SignIn::signedIn = false;
        shell_.exec(command, {{"_webViewId", "7"}});
        ASSERT_EQ(runs.size(), 1);
        EXPECT_EQ(runs[0]["_alias"], "lqcommand://signIn");
        SignIn::signedIn = true; // and the sign-in runs what it was given
        // The test plays the part of the sign-in command: it runs the held-back link with the
        // parameters that were put aside, so index and _webViewId must both come through.
        shell_.exec(runs[0]["_returnAlias"].toString(), runs[0]["_returnParam"].toMap());
        ASSERT_EQ(runs.size(), 2);
        EXPECT_EQ(runs[1]["index"], "2");
        EXPECT_EQ(runs[1]["_webViewId"], "7");
        EXPECT_TRUE(command.startsWith(runs[1]["_alias"].toString()));
    }
    SignIn::signedIn = false;
    shell_.exec("lqcommand://tab?_login=0");
    EXPECT_EQ(runs.last()["_alias"], "lqcommand://tab");
}

TEST_F(Router, findsTheFirstRegistrationInAnyCase) {
    auto& manager = LQCommandManager::sharedInstance();
    manager.registerCommand<SongRecorder>("LQCOMMAND://FOO/bar");
    const LQCommandEntity* const command = manager.lookup("LQCOMMAND://FOO/bar");
    ASSERT_TRUE(command);
    EXPECT_TRUE(dynamic_cast<Recorder*>(command->provider.get()));
    // This cast decides. The one above would also succeed for a SongRecorder, which derives from
    // Recorder.
    EXPECT_FALSE(dynamic_cast<SongRecorder*>(command->provider.get()));
    EXPECT_EQ(command->aliases[0], "lqcommand://Foo/Bar");
    EXPECT_TRUE(shell_.canExec("HTTPS://x"));
    // canExec() compares the whole text with the aliases, so a query makes it fail although exec()
    // would cut it off and run the command.
    EXPECT_FALSE(shell_.canExec("lqcommand://tab?index=1"));
    // Routes look at the case.
    EXPECT_TRUE(Routes().mapAliasToSelector("debug://env/show"));
    EXPECT_FALSE(Routes().mapAliasToSelector("debug://ENV/show"));
}

TEST_F(Router, opensAPageOutsideOrInTheWindow) {
    SystemOpener system;
    registerShellCommands();
    LQCommandManager::sharedInstance().registerCommand<Recorder>("lqcommand://goto");
    shell_.exec("https://x.example/a?_outside=1&_alert=1&b=2");
    EXPECT_THAT(system.opened, ElementsAre("https://x.example/a?_alert=1&b=2"));
    shell_.exec("https://x.example/a?b=2");
    ASSERT_EQ(runs.size(), 1);
    EXPECT_EQ(runs[0]["url"], QUrl("https://x.example/a?b=2"));
}

TEST(HostedPages, knowsItsOwnHosts) {
    // The host must be reached over https and end in the known name after a dot:
    // evilpelora.example lacks the dot, and pelora.example.evil.test has the name at the wrong
    // end.
    EXPECT_TRUE(HostedPages::isTrusted(QUrl("https://h5.pelora.example/x")));
    EXPECT_FALSE(HostedPages::isTrusted(QUrl("http://h5.pelora.example/x")));
    EXPECT_FALSE(HostedPages::isTrusted(QUrl("https://evilpelora.example/x")));
    EXPECT_FALSE(HostedPages::isTrusted(QUrl("https://pelora.example.evil.test/x")));
    // The identifier is the folder right after H5App; a file directly in H5App gives an empty one.
    EXPECT_EQ(HostedPages::identifierOf(QUrl("https://x/app/PeloraDesktop/H5App/song/index.html")), "song");
    EXPECT_EQ(HostedPages::identifierOf(QUrl("https://x/app/PeloraDesktop/H5App/index.html")), "");
}
