/*
 * Exercises the feedback window and the cache cleaning. FeedbackTest fills in a message and shows
 * the window; submit() sets the contact and submits the form, and the gateway's recorded calls and
 * the window's visibility tell the outcome. The modal window is driven by a timer, because showing
 * it blocks the test. The cleaning tests make folders and stored values under the application
 * support directory and wait for some of them to go, as removal may go on after the call returns.
 */
#include "../../Foundation/Gateway/GatewayFixture.h"
#include "SettingsPage/About/CacheCleaning.h"
#include "SettingsPage/About/LQFeedbackVC.h"
#include "Storage/LQStorage.h"
#include "Widgets/Form/LQErrorTipsLabel.h"
#include "Widgets/Form/LQForm.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Form/LQTextView.h"
#include "platform/Paths.h"

#include <QDir>

using namespace testing;

namespace {

struct FeedbackTest : GatewayFixture {
    static constexpr auto api = "wexo.nimbara.social.feedbackservice.send";
    LQFeedbackVC feedback;
    // These references point into feedback, so it has to be declared, and thereby built, before
    // them.
    LQForm& form = *feedback.findChild<LQForm*>();
    LQErrorTipsLabel& tips = *feedback.findChild<LQErrorTipsLabel*>();

    FeedbackTest() {
        feedback.findChild<LQTextView*>()->setText("Good");
        feedback.show();
    }
    void submit(const QString& account) {
        feedback.findChild<LQInput*>()->setText(account);
        form.submit();
    }
    size_t sent() const { return gateway_.calls(api).size(); }
};

} // namespace

TEST_F(FeedbackTest, ChecksTheContact) {
    // An account with an @ is judged as a mail address, others as phone numbers. So "12a" and the
    // empty text get the phone tip, while "123" passes with three digits.
    const std::pair<const char*, const char*> cases[] = {{"a@b", "邮箱格式错误"},
                                                         {"12a", "手机号码格式错误"},
                                                         {"", "手机号码格式错误"},
                                                         {"a@b.cn", ""},
                                                         {"123", ""}};
    for (const auto& [account, tip] : cases)
        EXPECT_EQ(LQFeedbackVC::tipsForAccount(account), tip);
    submit("a@b");
    EXPECT_EQ(tips.text(), "邮箱格式错误");
    EXPECT_EQ(sent(), 0u);
}

TEST_F(FeedbackTest, SendsOnceAndStaysWhenItWasNotTaken) {
    // The call itself succeeds, yet with this bare answer the window must stay open for another
    // try. The later submission closes it.
    gateway_.answerNext(api, service::GatewayAnswer::success());
    submit("a@b.cn");
    // Submitted again before the first call is answered, the form must not send twice. The 200 ms
    // below give a second call time to show up.
    form.submit();
    EXPECT_TRUE(QTest::qWaitFor([&] { return sent() > 0; }));
    QTest::qWait(200);
    ASSERT_EQ(sent(), 1u);
    const QJsonObject model = gateway_.calls(api)[0].model;
    EXPECT_EQ(model["mail"], "a@b.cn");
    EXPECT_EQ(model["account"], "a@b.cn");
    EXPECT_EQ(model["content"], "Good");
    EXPECT_EQ(model["platformType"], "mac");
    EXPECT_FALSE(model.contains("phoneNumber"));
    EXPECT_TRUE(feedback.isVisible());

    submit("13800000000");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !feedback.isVisible(); }));
    EXPECT_EQ(gateway_.calls(api)[1].model["phoneNumber"], "13800000000");
}

TEST(FeedbackWindow, TakesTypingAtOnceAndTabLeadsToTheContact) {
    QString typed, contact;
    QTimer typist;
    // Runs inside the modal window's event loop, every 20 ms until that window is active, since
    // only then do typed keys have a focus widget to go to.
    QObject::connect(&typist, &QTimer::timeout, [&] {
        QWidget* const window = QApplication::activeModalWidget();
        if (!window || !window->isActiveWindow())
            return;
        // Stopped before typing, so that events handled meanwhile can't start the typing a second
        // time.
        typist.stop();
        QTest::keyClicks(window->focusWidget(), "Good");
        QTest::keyClick(window->focusWidget(), Qt::Key_Tab);
        // The focus widget is asked for again after the Tab, which has moved it from the text to
        // the contact.
        QTest::keyClicks(window->focusWidget(), "123");
        typed = window->findChild<LQTextView*>()->text();
        contact = window->findChild<LQInput*>()->text();
        window->close();
    });
    typist.start(20);
    LQFeedbackVC::showModalWindow();
    EXPECT_EQ(typed, "Good");
    EXPECT_EQ(contact, "123");
}

TEST(CacheCleaning, ANewRunBeginsWithoutTheLastOnesFiles) {
    const QDir support(platform::paths::clientApplicationSupport());
    // "Caches.old" stands for what an earlier run left behind. "CachesOther" only shares the
    // beginning of the name and has to survive.
    for (const char* folder : {"Caches/x", "Caches.old/y", "CachesOther"})
        ASSERT_TRUE(support.mkpath(folder));
    CacheCleaning::beginNewRun();
    EXPECT_FALSE(support.exists("Caches/x"));
    // Caches must be gone as soon as the call returns. Making it anew while old folders may still
    // be on their way out shows that their removal spares the new run's files.
    ASSERT_TRUE(support.mkpath("Caches/new"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return support.entryList({"Caches.*"}, QDir::Dirs).isEmpty(); }));
    EXPECT_TRUE(support.exists("Caches/new"));
    EXPECT_TRUE(support.exists("CachesOther"));
}

TEST(CacheCleaning, TakesRememberedFavouritesAndNothingElse) {
    const QDir support(platform::paths::clientApplicationSupport());
    for (const char* module : {"favorite.songid@1", "favorite.songid@2", "settings"})
        ASSERT_TRUE(LQStorage::storageForName(module).setObject(1, "key"));
    ASSERT_TRUE(support.mkpath("Caches/x"));
    CacheCleaning::clearAll();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !support.exists("UVFSStorage/favorite.songid@2"); }));
    EXPECT_FALSE(support.exists("UVFSStorage/favorite.songid@1") || support.exists("Caches"));
    EXPECT_EQ(LQStorage::storageForName("settings").objectForKey("key"), 1);
    // The storage object must have forgotten the value as well, not just lost its folder on disk.
    EXPECT_FALSE(LQStorage::storageForName("favorite.songid@1").objectForKey("key").isValid());
}
