/*
 * Drives the sign-in, sign-up and number-binding pages as a user would, finding widgets by class
 * and caption, typing, clicking and waiting for what the page shows. The tests bend the service's
 * answers with setFault(), act as the phone through phone() and count the calls that arrive with
 * callsOf(). The script for a login window goes to inNextWindow() first, because the later
 * checkLoginWithCompletion() is what opens the window. Messages at the fields are joined by
 * problem(), so one comparison covers a whole page.
 */
#include "AccountFixture.h"

#include "Account/Profile/LQProfileBriefVC.h"
#include "Account/SignIn/LQLoginRepo.h"
#include "Account/SignIn/LQMobileBindingVC.h"
#include "Account/SignIn/LQPasswordLoginVC.h"
#include "Account/SignIn/LQSMSLoginVC.h"
#include "Account/SignIn/LQSignUpVC.h"
#include "Widgets/Form/LQErrorTipsLabel.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLinkLabel.h"
#include "Widgets/Menu/LQPopUpButton.h"

#include <QLineEdit>

namespace {

const std::string qrcodeService = "nimbara.user.qrcodeservice.";
const std::string newCode = qrcodeService + "generateqrcode", codeState = qrcodeService + "qrcodelogin";

class SignIn : public AccountFixture {
protected:
    // Plays the phone that scans the code. The post blocks until it is answered and its result is
    // dropped, so if it fails, the next wait in the test runs out.
    void phone(const std::string& does) { httplib::Client(service_.baseUrl()).Post("/phone?" + does); }

    // Takes the first button with exactly this caption, at any depth and whether shown or not.
    // Without a match it returns null, so a caller that clicks at once relies on the button being
    // there.
    static QAbstractButton* button(const QWidget& page, const QString& title) {
        for (auto* const button : page.findChildren<QAbstractButton*>()) {
            if (button->text() == title)
                return button;
        }
        return nullptr;
    }
    static bool waitForButton(const QWidget& page, const QString& title) {
        return QTest::qWaitFor([&] { return button(page, title) != nullptr; });
    }
    // Fills the fields in the order findChildren() lists them. Fields beyond the given texts keep
    // their content; there must be at least as many fields as texts.
    static void type(const QWidget& page, const QStringList& texts) {
        const auto inputs = page.findChildren<LQInput*>();
        for (int i = 0; i < texts.size(); ++i)
            inputs[i]->setText(texts[i]);
    }
    // What a page says is wrong, behind the number of the field that it is said of.
    static QString problem(const QWidget& page) {
        // Labels without text are skipped, so "1请输入密码" means that the second label speaks and no
        // other does.
        QString problems;
        const auto tips = page.findChildren<LQErrorTipsLabel*>();
        for (int i = 0; i < tips.size(); ++i) {
            if (!tips[i]->text().isEmpty())
                problems += QString::number(i) + tips[i]->text();
        }
        return problems;
    }
    static bool waitForProblem(const QWidget& page, const QString& expected) {
        return QTest::qWaitFor([&] { return problem(page) == expected; });
    }
};

} // namespace

// Three windows in a row: one closed after the scan, one that signs in after a renewal, an expiry
// and a failed load, and one after the logout. codes carries the count of requested codes between
// them.
TEST_F(SignIn, WithACodeScannedByThePhone) {
    QStringList heard;
    QObject observer;
    platform::NotificationCenter::defaultCenter().addObserver(&observer, LQAccountLoginDismissNotification,
                                                              [&](const auto&) { heard << "dismiss"; });
    // An entry packs the three arguments as digits: "001" is no user and cancelled, "110" a user
    // with now set. The dismissal goes to the same list, so the order of the two is checked as
    // well.
    const auto ask = [&] {
        heard.clear();
        LQAccount::checkLoginWithCompletion([&](const LQUser* user, bool now, bool cancelled) {
            heard << QString("%1%2%3").arg(user != nullptr).arg(now).arg(cancelled);
        });
    };
    const auto waitForState = [&](QWidget& window, const QString& text) {
        EXPECT_TRUE(QTest::qWaitFor([&] { return textsOf(window).contains(text); })) << text.toStdString();
    };
    size_t codes = 0;
    inNextWindow([&](QWidget& window) {
        EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(codeState) > 0; }));
        codes = callsOf(newCode); // none, if an earlier test left a fresh one
        // One failed poll must not end the polling: the page still has to learn of state 10001
        // afterwards, which takes a further poll.
        service_.setFault("/gw/wexo." + codeState, {.status = 503, .times = 1});
        EXPECT_TRUE(QTest::qWaitFor([&, asked = callsOf(codeState)] { return callsOf(codeState) > asked; }));
        phone("state=10001");
        waitForState(window, "请在手机上确认登录");
        window.close();
    });
    ask();
    EXPECT_TRUE(QTest::qWaitFor([&] { return heard.size() == 2; }));
    EXPECT_EQ(heard, QStringList({"001", "dismiss"}));

    inNextWindow([&](QWidget& window) {
        // The reopened window takes up the code that was already scanned, so this text is back
        // without a new request.
        waitForState(window, "请在手机上确认登录");
        EXPECT_EQ(callsOf(newCode), codes) << "the code was fresh";
        for (auto* const link : window.findChildren<LQLinkLabel*>()) {
            if (link->text() == "重新扫码")
                QTest::mouseClick(link, Qt::LeftButton);
        }
        waitForState(window, "扫码登录");
        EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(newCode) == codes + 1; }));
        ++codes;
        phone("state=10004");
        waitForState(window, "二维码已失效");
        // A call that should not come can't be waited for, so 1200 ms pass before the counts are
        // compared: an expired code is no longer asked about.
        const size_t asked = callsOf(codeState);
        QTest::qWait(1200);
        EXPECT_EQ(callsOf(codeState), asked);
        service_.setFault("/gw/wexo." + newCode, {.status = 404, .times = 1});
        button(window, "刷新")->click();
        waitForState(window, "二维码加载失败");
        // Read again after the failed load, so that the next check counts the second refresh
        // alone. If it is 3 here, that refresh makes it 4 and the window after the logout 5, which
        // is codes + 2.
        codes = callsOf(newCode);
        button(window, "刷新")->click();
        EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(codeState) > asked; }));
        EXPECT_EQ(callsOf(newCode), codes + 1);
        phone("state=10006&account=" + std::string(member));
    });
    ask();
    // The script doesn't close the window this time; the sign-in has to. An ASSERT, because the
    // rest presumes a user.
    ASSERT_TRUE(QTest::qWaitFor([&] { return heard.size() == 2; }, 10'000));
    EXPECT_EQ(heard, QStringList({"110", "dismiss"}));
    EXPECT_TRUE(LQUser::currentUser().isSuperVip());
    EXPECT_EQ(storedToken().expiresTime, 0);
    const size_t asked = callsOf(codeState);
    QTest::qWait(1200);
    EXPECT_EQ(callsOf(codeState), asked);
    EXPECT_EQ(userChanges, 1);
    EXPECT_EQ(callsOf("pelora.user.misc.taskservice.pelorasignin"), 1);

    LQAccount::logout();
    // With the new code held back for a minute, a picture found in the window could only be the
    // one from before the logout.
    service_.setFault("/gw/wexo." + newCode, {.delay = std::chrono::minutes(1)});
    inNextWindow([&](QWidget& window) {
        for (auto* const picture : window.findChildren<LQImageView*>()) {
            EXPECT_TRUE(picture->accessibleName() != "登录二维码" || picture->image().isNull())
                << "the former user's";
        }
        EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(newCode) == codes + 2; }))
            << "the old one signed somebody in";
        window.close();
    });
    ask();
    EXPECT_TRUE(QTest::qWaitFor([&] { return heard.size() == 2; }));
}

TEST_F(SignIn, WithAccountAndPassword) {
    LQPasswordLoginVC page;
    page.show();
    // The page refuses the first four itself and the service the last two, hence the two login
    // calls below. The address with blanks around it reaches the service, so they don't count as a
    // wrong format.
    const struct {
        const char *account, *password, *problem;
    } cases[] = {{"", "", "0请输入账号"},
                 {"abc", "x", "0手机号码格式错误"},
                 {"ann@host", "x", "0邮箱格式错误"},
                 {"13800000000", "", "1请输入密码"},
                 {" ann@name.online ", "x", "1账号不存在"},
                 {"13800000000", "x", "1账号或密码错误"}};
    for (const auto& [account, password, expected] : cases) {
        type(page, {account, password});
        // Typing alone must take the old message away at once. From the fifth case to the sixth
        // only the account changes, yet the message at field 1 has to go.
        EXPECT_EQ(problem(page), "");
        button(page, "登录")->click();
        EXPECT_TRUE(waitForProblem(page, expected)) << expected << " " << problem(page).toStdString();
    }
    EXPECT_EQ(callsOf("nimbara.user.facade.pelorauserservice.login"), 2);
    type(page, {plainUser, "pelora"});
    // Return has to submit like the button. The key goes to the focus proxy, the widget that takes
    // the keyboard for LQInput.
    QTest::keyClick(page.findChildren<LQInput*>().last()->focusProxy(), Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([] { return LQAccount::authorized(); }));
    EXPECT_EQ(LQLoginRepo::lastLoginedUsername(), plainUser);

    LQPasswordLoginVC next;
    next.show();
    next.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&next));
    // Real key strokes, since type() would replace the remembered name in any case.
    QTest::keyClicks(next.focusWidget(), "139");
    EXPECT_EQ(next.findChild<LQInput*>()->text(), "139") << "in place of the remembered name";
}

TEST_F(SignIn, KeepsNoPasswordAndTurnsNoPageBehindTheUsersBack) {
    inNextWindow([&](QWidget& window) {
        // Sent by hand while another page is in use, as if the answer came late; the password page
        // must not open for it.
        emit window.findChild<LQSignUpVC*>()->codeVerified({plainUser, "86"}, "123456");
        EXPECT_FALSE(window.findChild<LQSignUpPasswordVC*>()->isVisible()) << "nobody is signing up";

        int secrets = 0;
        for (LQInput* const input : window.findChildren<LQInput*>())
            input->setText("typed");
        auto* const page = window.findChild<LQLoginVC*>();
        // A window system that minimizes or restores a window sends these events marked as
        // spontaneous, while hiding by the program carries no such mark. Only the latter may clear
        // a field.
        QHideEvent minimized;
        QShowEvent restored;
        for (QEvent* const event : std::initializer_list<QEvent*>{&minimized, &restored}) {
            QSpontaneKeyEvent::setSpontaneous(event);
            qApp->notify(page, event); // sendEvent() would make them the program's own
        }
        for (const LQInput* const input : window.findChildren<LQInput*>())
            EXPECT_EQ(input->text(), "typed") << "the window is only out of sight";
        // Or else the next test hears of it.
        EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(newCode) == 1; }));
        window.close();
        for (const LQInput* const input : window.findChildren<LQInput*>()) {
            const bool secret = input->type() == "password" || input->placeholder() == "短信验证码";
            secrets += int(secret);
            EXPECT_EQ(input->text(), secret ? "" : "typed");
        }
        // Without this count the loop would also pass if the window held no secret fields.
        EXPECT_EQ(secrets, 6);
    });
    bool closed = false;
    LQAccount::checkLoginWithCompletion([&](const LQUser*, bool, bool) { closed = true; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return closed; }));
}

// A window closed without a sign-in leaves its code to the next one. Here somebody signs in and
// out in between, so the second round must raise the count from 1 to 2.
TEST_F(SignIn, ShowsTheNextUserACodeOfTheirOwn) {
    for (const size_t codes : {1, 2}) {
        inNextWindow([&](QWidget& window) {
            EXPECT_TRUE(QTest::qWaitFor([&] { return callsOf(newCode) == codes; }));
            window.close();
        });
        bool closed = false;
        LQAccount::checkLoginWithCompletion([&](const LQUser*, bool, bool) { closed = true; });
        // Both lambdas refer to locals of this round, so the round waits until the login is over.
        EXPECT_TRUE(QTest::qWaitFor([&] { return closed; }, 10'000));
        EXPECT_EQ(signIn(plainUser), ""); // with the password
        LQAccount::logout();
    }
}

TEST_F(SignIn, OffersTheCountriesOnceTheServiceIsBack) {
    service_.setFault("/gw/wexo.nimbara.user.facade.pelorauserservice.getcountrycode",
                      {.status = 503, .times = 1});
    LQSMSLoginVC page;
    // Showing the page is what makes it ask for the list, so each poll hides and shows it again
    // until a request after the 503 brings the combo box.
    EXPECT_TRUE(QTest::qWaitFor([&] {
        page.hide();
        page.show();
        return page.findChild<QComboBox*>() != nullptr;
    }));
}

TEST_F(SignIn, WithACodeByTextMessage) {
    LQSMSLoginVC page;
    page.show();
    QString newMobile;
    QObject::connect(&page, &LQSMSLoginVC::mobileIsNew,
                     [&](const auto& mobile) { newMobile = mobile.number; });
    QAbstractButton* const fetch = button(page, "获取验证码");
    EXPECT_FALSE(fetch->isEnabled()) << "there is no number yet";
    type(page, {"13911110000"});
    fetch->click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !newMobile.isEmpty(); }));
    EXPECT_TRUE(fetch->isEnabled());
    EXPECT_EQ(callsOf("nimbara.user.facade.pelorauserservice.sendsmscode"), 0);

    // As one whose number abroad was remembered.
    const auto countries = [&] { return page.findChild<QComboBox*>(); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return countries() != nullptr; }));
    // setCurrentIndex() doesn't emit activated(), which Qt keeps for a choice by the user, so the
    // signal is sent by hand. Entry 2 is the country "81" that must be remembered at the end.
    countries()->setCurrentIndex(2);
    emit countries()->activated(2);
    type(page, {plainUser, "000000"});
    fetch->click();
    EXPECT_TRUE(waitForButton(page, "60s"));
    EXPECT_FALSE(fetch->isEnabled());
    EXPECT_TRUE(waitForButton(page, "59s"));
    button(page, "登录")->click();
    EXPECT_TRUE(waitForProblem(page, "1验证码错误"));
    type(page, {plainUser, "123456"});
    button(page, "登录")->click();
    EXPECT_TRUE(QTest::qWaitFor([] { return LQAccount::authorized(); }));
    EXPECT_EQ(LQLoginRepo::lastLoginedMobile().number, plainUser);
    EXPECT_EQ(LQLoginRepo::lastLoginedMobile().country, "81");
}

TEST_F(SignIn, ByKeyboardAlone) {
    // Looks at the focus before pressing Tab, so a target that already has it costs no key.
    // Success leaves the focus on the target, ready for press(); 20 steps without a match count as
    // unreachable.
    const auto tabTo = [](const QString& name) {
        for (int steps = 0; steps < 20; ++steps) {
            QWidget* const focus = QApplication::focusWidget();
            const auto* const button = qobject_cast<QAbstractButton*>(focus);
            const auto* const label = qobject_cast<QLabel*>(focus);
            if ((button && button->text() == name) || (label && label->text() == name))
                return true;
            QTest::keyClick(focus, Qt::Key_Tab);
        }
        return false;
    };
    const auto press = [](Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); };
    // Hides the fixture's type(): this one sends keys to whatever has the focus, so a wrong tab
    // order puts the text in the wrong place.
    const auto type = [](const QString& text) { QTest::keyClicks(QApplication::focusWidget(), text); };
    inNextWindow([&](QWidget& window) {
        // focusWidget() is null while no window is active. A failed ASSERT in here leaves only the
        // lambda, and signedIn then stays false.
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        ASSERT_TRUE(tabTo("用密码或短信登录"));
        press(Qt::Key_Space);
        ASSERT_TRUE(tabTo("注册账号"));
        press(Qt::Key_Return);
        EXPECT_TRUE(QTest::qWaitFor([&] { return window.findChildren<LQPopUpButton*>().size() == 2; }));
        press(Qt::Key_Backtab); // to the country, and out of the form
        press(Qt::Key_Backtab);
        press(Qt::Key_Tab);
        EXPECT_TRUE(qobject_cast<LQPopUpButton*>(QApplication::focusWidget()));
        press(Qt::Key_Tab);
        type("13933334444");
        press(Qt::Key_Tab);
        type("123456");
        const auto* const code = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        EXPECT_TRUE(code && code->text() == "123456");
        ASSERT_TRUE(tabTo("返回登录"));
        press(Qt::Key_Space);
        press(Qt::Key_Backtab); // from the field that was passed last
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_A, Qt::ControlModifier); // a remembered name
        type(plainUser);
        press(Qt::Key_Tab);
        type("pelora");
        press(Qt::Key_Return);
    });
    bool signedIn = false;
    // Cancelling hands over no user, so it would leave the flag false.
    LQAccount::checkLoginWithCompletion([&](const LQUser* user, bool, bool) { signedIn = user; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return signedIn; }));
}

TEST_F(SignIn, UpForANewAccount) {
    LQSignUpVC first;
    first.show();
    QString code;
    QObject::connect(&first, &LQSMSCodePage::codeVerified,
                     [&](const auto&, const QString& right) { code = right; });
    type(first, {plainUser});
    button(first, "获取验证码")->click();
    EXPECT_TRUE(waitForProblem(first, "0该手机号已注册"));
    type(first, {"13911112222", "000000"});
    button(first, "下一步")->click();
    EXPECT_TRUE(waitForProblem(first, "1验证码错误"));
    type(first, {"13911112222", "123456"});
    button(first, "下一步")->click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return code == "123456"; }));

    LQSignUpPasswordVC second;
    second.show();
    second.setMobile({"13911112222", "86"}, code);
    // Lengths 5 and 13 lie just outside the permitted 6 to 12. The messages are compared without a
    // wait, so the page has to find these mistakes before it asks the service.
    const struct {
        const char *password, *repeated, *problem;
    } cases[] = {{"", "", "0请输入密码"},
                 {"12345", "12345", "0请输入6-12位数字/字母/符号"},
                 {"1234567890123", "1234567890123", "0请输入6-12位数字/字母/符号"},
                 {"123456", "", "1请再次输入密码"},
                 {"123456", "123457", "1设置密码不一致，请确认"}};
    for (const auto& [password, repeated, expected] : cases) {
        type(second, {password, repeated});
        button(second, "注册并登录")->click();
        EXPECT_EQ(problem(second), expected);
    }
    type(second, {"123456", "123456"});
    button(second, "注册并登录")->click();
    EXPECT_TRUE(QTest::qWaitFor([] { return LQAccount::authorized(); }));
    // Signing in afresh shows that the service kept the account with the password chosen above.
    LQAccount::logout();
    EXPECT_EQ(signIn("13911112222", "123456"), "");
}

TEST_F(SignIn, BindsOnlyANumberOfNobodyElse) {
    ASSERT_EQ(signIn(unverifiedUser), "");
    // The window becomes its parent and thereby its owner, hence new. The page needs a window
    // around it because a successful binding closes that window, as the last check expects.
    auto* const page = new LQMobileBindingVC;
    QWidget window;
    page->setParent(&window);
    window.show();
    type(*page, {plainUser, "000000"});
    button(*page, "获取验证码")->click();
    EXPECT_TRUE(waitForProblem(*page, "0该手机号已与其他账号绑定"));
    type(*page, {"13911113333", "000000"});
    button(*page, "获取验证码")->click();
    type(*page, {plainUser}); // too late: it isn't the number that was looked up
    EXPECT_TRUE(waitForButton(*page, "60s"));
    // The number of another account got no message. The single one went to the number present at
    // the click, not to the one typed afterwards.
    const auto sent = gateway_.calls("wexo.nimbara.user.facade.pelorauserservice.sendsmscode");
    ASSERT_EQ(sent.size(), 1);
    EXPECT_EQ(sent[0].model["account"], "13911113333");
    EXPECT_EQ(sent[0].model["checkExist"], 0);
    type(*page, {"13911113333", "000000"});
    button(*page, "绑定")->click();
    EXPECT_TRUE(waitForProblem(*page, "1验证码错误"));
    // A wrong code is found out before the binding is asked for.
    EXPECT_EQ(callsOf("nimbara.user.facade.pelorauserservice.bindmobile"), 0);
    type(*page, {"13911113333", "123456"});
    button(*page, "绑定")->click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.isVisible(); }));
}

TEST_F(SignIn, TellsHowLongAMembershipLasts) {
    const struct {
        int grade;
        const char* tips;
    } cases[] = {{0, "尚未开通付费会员"},
                 {10, "畅听会员还有2天过期"},
                 {30, "SVIP还有2天过期"},
                 {40, "Orvix还有2天过期"},
                 {20, "VIP还有2天过期"}};
    // 36 hours from time 0 are 129,600,000 ms or 1.5 days, which the text rounds up to 2. Passing
    // 0 as the present keeps the clock out of it. Grade 0 has the same expiry, yet no days are
    // named.
    constexpr double hour = 3600;
    for (const auto& [grade, tips] : cases) {
        LQUser user;
        user.updateWithDictionary({{"userId", 1}, {"vipGrade", grade}, {"vipExpire", 36 * hour * 1000}});
        EXPECT_EQ(LQProfileBriefVC::vipTips(user, 0), tips);
    }
}
