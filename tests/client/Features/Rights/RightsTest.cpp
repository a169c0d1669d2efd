/*
 * Checks how rights to a song turn into an answer for the player or the downloader. Hand-built
 * records exercise the bare decision first, then songs fetched by id go through the windows that
 * ask for sign-in, membership or purchase, and finally a copy is fetched or refused with a reason.
 * Who is signed in changes the answers, so signing in, signing out and asking have to keep their
 * order.
 */
#include "../Account/AccountFixture.h"

#include "Rights/LQRights.h"
#include "Song/LQRemoteSong.h"
#include "Widgets/Label/LQLabel.h"

namespace {

constexpr auto listening = LQCopyOperationCondition::Listening;

// With exists false the entry stays in the list but cannot be chosen, which is how the first case
// below loses h and falls back to l.
QVariantMap variant(const char* quality, int right, bool exists = true) {
    return {{"quality", quality},
            {"isExist", exists},
            {"operationVOs", QVariantList{QVariantMap{{"purpose", 1}, {"upgradeRole", right}}}}};
}

class Rights : public AccountFixture {
protected:
    std::unique_ptr<LQRemoteSong> song(int id) {
        const Outcome outcome =
            call("wexo.nimbara.music.songservice.getsongs", {{"songIds", QVariantList{id}}});
        return std::make_unique<LQRemoteSong>(outcome.data->toMap()["songs"].toList().value(0).toMap());
    }
};

} // namespace

// The wanted quality goes in as 3 (letter h) and is lowered by reference. If no quality is
// allowed, the right still lacking is returned and the quality becomes -1: all(3) gives 3 and -1
// to the plain user, but 0 and 3 to the one with vipGrade 30. Song status 7 yields right 1 even
// though every copy is free, and leaves the quality at 3.
TEST_F(Rights, LowerTheQualityUntilItIsAllowed) {
    const QVariantMap vip{{"userId", 1}, {"vipGrade", 30}}, plain{{"userId", 1}}, nobody;
    const auto all = [](int right) {
        return QVariantList{variant("e", right), variant("f", right), variant("l", right),
                            variant("h", right)};
    };
    const struct {
        QVariantList variants;
        QVariantMap user;
        int right;
        qint64 quality;
        int copyState = 0;
    } cases[] = {{{variant("h", 0, false), variant("l", 0)}, nobody, 0, 2},
                 {all(2), nobody, 2, -1},
                 {all(2), plain, 0, 3},
                 {all(3), vip, 0, 3},
                 {all(3), plain, 3, -1},
                 {all(4), vip, 4, -1},
                 {all(0), vip, 1, 3, 7},
                 {{}, vip, 1, -1}};
    for (const auto& [variants, user, right, quality, copyState] : cases) {
        const LQRemoteSong song({{"purviewRoleVOs", variants}, {"songStatus", copyState}});
        // The decision takes no user argument and reads the shared one, so this has to come before
        // the call. The empty map means nobody is signed in.
        LQUser::currentUser().updateWithDictionary(user);
        qint64 granted = 3;
        EXPECT_EQ(LQRights::rightToUseCopyOfDegradableQuality(song, granted, listening), right);
        EXPECT_EQ(granted, quality);
    }
}

TEST_F(Rights, AskForWhatASongNeeds) {
    constexpr int freeSong = 1001, membersSong = 1025, soldSong = 1026, withdrawnSong = 1027;
    QString outcome, window;
    // Both strings are emptied first, so that a result left over from the previous song cannot
    // satisfy the next check.
    const auto authorize = [&](int id) {
        outcome.clear();
        window.clear();
        LQRights::authorizeCopy(
            *song(id), LQQualityStandard, listening, [&] { outcome = "retry"; },
            [&](bool granted) { outcome = granted ? "granted" : "refused"; });
    };
    const auto close = [&](QWidget& opened) {
        window = textsOf(opened);
        opened.close();
    };
    authorize(freeSong);
    EXPECT_EQ(outcome, "granted");
    authorize(withdrawnSong);
    EXPECT_EQ(outcome, "refused");

    // The handler has to be waiting before authorize is called, because the window may open and
    // close within that call.
    inNextWindow(close);
    authorize(membersSong);
    EXPECT_TRUE(QTest::qWaitFor([&] { return outcome == "refused"; })) << "the sign-in window was closed";
    // Signing in from the window ends in "retry", not "granted": the user has changed, so the
    // caller has to ask again.
    inNextWindow([](QWidget&) {
        LQAccount::authorizeUser(plainUser, "pelora", [](const LQUser&) { LQAccount::dismissLogin(); }, {});
    });
    authorize(membersSong);
    EXPECT_TRUE(QTest::qWaitFor([&] { return outcome == "retry"; }));

    inNextWindow(close);
    authorize(membersSong);
    EXPECT_TRUE(window.contains("该资源仅限会员试听")) << window.toStdString();
    inNextWindow(close);
    authorize(soldSong);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.contains("此歌曲需购买后可播放"); }));
    EXPECT_EQ(outcome, "") << "nothing is decided yet";

    LQAccount::logout();
    ASSERT_EQ(signIn(member), "");
    authorize(membersSong);
    EXPECT_EQ(outcome, "granted");
}

TEST_F(Rights, FetchACopyOrSayWhyNot) {
    const struct {
        int song;
        qint64 asked;
        bool degradable;
        qint64 granted;
        const char* format;
        const char* window = nullptr; // of a refusal
    } cases[] = {{1001, 3, false, 3, "mp3"},
                 {1001, 4, true, 3, "mp3"},
                 {1001, 4, false, 4, "", "这首歌暂时不能下载"},
                 {1025, 2, true, 2, "", "会员才能下载这首歌"},
                 {1026, 2, true, 2, "", "此歌曲需购买后可下载"}};
    ASSERT_EQ(signIn(plainUser), "");
    for (const auto& [song, asked, degradable, granted, format, expected] : cases) {
        QString texts;
        if (expected) {
            inNextWindow([&](QWidget& window) {
                texts = textsOf(window);
                window.close();
            });
        }
        // Stays empty until the callback runs, which tells "not answered yet" apart from a
        // refusal, whose record has an empty format.
        std::optional<QVariantMap> copy;
        LQRights::authorizeAndFetchCopyURLWithId(song, asked, degradable,
                                                 [&](const QVariantMap& record, qint64 quality, bool failed) {
                                                     copy = record;
                                                     EXPECT_EQ(quality, granted);
                                                     EXPECT_EQ(failed, expected != nullptr);
                                                 });
        // On a refusal both the callback and the window text are awaited, so their order does not
        // matter.
        ASSERT_TRUE(QTest::qWaitFor([&] { return copy && (!expected || texts.contains(expected)); })) << song;
        EXPECT_EQ(copy->value("fileFormat").toString(), format);
        EXPECT_EQ(copy->value("downloadPath").toString().startsWith("http"), !expected);
    }
}
