/*
 * Builds the sign-in window from nested stacks and moves between their pages. The outer stack
 * holds the sign-in side and three pages for a new account; the sign-in side switches between the
 * QR code and an input panel, which has its own stack of password and text message forms. The
 * pages report through signals, and the lambdas here pass on the number and code and turn the
 * page. Showing the window goes back to the QR code; hiding it stops the detection and clears
 * passwords and codes.
 */
#include "LQLoginVC.h"

#include "Base/Environment/LQServiceSettings.h"
#include "LQPasswordLoginVC.h"
#include "LQQRCodeLoginVC.h"
#include "LQSMSLoginVC.h"
#include "LQSignUpVC.h"
#include "Shell/LQShell.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Menu/LQSegmentedControl.h"
#include "platform/UserDefaults.h"

#include <QPainter>
#include <QPainterPath>
#include <QStackedWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// Set by the first press of the button below the bubble, and read when the window's content is
// built.
const QString tipsKey = u"account.has-showed-tips-bubble"_s;
constexpr QMargins margins(40, 56, 40, 16);

// A hint in a rounded box with a point at its lower edge.
class TipsBubble : public LQLabel {
public:
    // The lower inset is larger by the point's height, so that the text is centred in the box and
    // not in the box and point together.
    explicit TipsBubble(const QString& text) : LQLabel(text) {
        setAlignment(Qt::AlignCenter);
        setContentsMargins(0, 0, 0, pointHeight);
        setContentEdgeInsets({10, 5, 10, 5 + pointHeight});
    }
    void viewDidChangeStyle() override {
        setFont(LQStyle::currentStyle()->F12);
        setTextColor(LQStyle::currentStyle()->CW2);
    }

protected:
    // The point starts one pixel inside the box, so the united path has no seam. In a widget of
    // 100 by 30 the box ends at y = 25, and the point runs from (45, 24) and (55, 24) down to (50,
    // 30). The label paints last, since its text would otherwise be covered.
    void paintEvent(QPaintEvent* event) override {
        QPainterPath box;
        box.addRoundedRect(QRectF(rect()).adjusted(0, 0, 0, -pointHeight), 4, 4);
        QPainterPath point;
        point.addPolygon(QPolygonF({QPointF(width() / 2.0 - pointHeight, height() - pointHeight - 1),
                                    QPointF(width() / 2.0, height()),
                                    QPointF(width() / 2.0 + pointHeight, height() - pointHeight - 1)}));
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.fillPath(box | point, LQStyle::currentStyle()->CA0);
        LQLabel::paintEvent(event);
    }

private:
    static constexpr int pointHeight = 5;
};

} // namespace

// pages_ must be made first, because makeSignInSide reaches makeInputPanel, which already adds the
// account pages to it. The sign-in side thus comes last in the stack and isn't the current page
// until showEvent selects it.
LQLoginVC::LQLoginVC() : pages_(new QStackedWidget(this)), signInSide_(makeSignInSide()) {
    pages_->addWidget(signInSide_);
}

QWidget* LQLoginVC::makeSignInSide() {
    auto* const side = new QWidget;
    auto* const rows = new QVBoxLayout(side);
    rows->setContentsMargins({});
    // The order matters: showQRCodePanel and toggleLoginWay take index 0 for the QR code and 1 for
    // the input panel.
    ways_ = new QStackedWidget;
    qrcode_ = new LQQRCodeLoginVC;
    ways_->addWidget(qrcode_);
    ways_->addWidget(makeInputPanel());
    rows->addWidget(ways_, 1);
    tipsBubble_ = new TipsBubble(u"没带手机？从这里登录"_s);
    tipsBubble_->setVisible(!platform::UserDefaults::standard().value(tipsKey).toBool());
    rows->addWidget(tipsBubble_, 0, Qt::AlignCenter);
    wayButton_ = new LQTertiaryButton;
    connect(wayButton_, &QAbstractButton::clicked, this, &LQLoginVC::toggleLoginWay);
    rows->addWidget(wayButton_, 0, Qt::AlignCenter);
    return side;
}

// Returns only the panel with the two forms and the links below them. The pages for a new account
// are also made here, because their connections need the forms, but they go into pages_ and so
// replace the whole sign-in side when shown.
QWidget* LQLoginVC::makeInputPanel() {
    auto* const panel = new QWidget;
    auto* const rows = new QVBoxLayout(panel);
    rows->setContentsMargins({});
    auto* const choice = new LQSegmentedControl;
    choice->addTab(u"密码登录"_s);
    choice->addTab(u"短信登录"_s);
    rows->addWidget(choice, 0, Qt::AlignCenter);
    rows->addSpacing(20);

    auto* const forms = new QStackedWidget;
    forms->addWidget(new LQPasswordLoginVC);
    auto* const sms = new LQSMSLoginVC;
    forms->addWidget(sms);
    rows->addWidget(forms, 1);
    // Tabs and forms are matched by index alone, so a new tab needs its form at the same place.
    connect(choice, &QTabBar::currentChanged, forms, &QStackedWidget::setCurrentIndex);

    auto* const links = new QHBoxLayout;
    auto* const forgot = new LQTertiaryLinkLabel(u"忘记密码"_s);
    auto* const signUp = new LQTertiaryLinkLabel(u"注册账号"_s);
    links->addWidget(forgot);
    links->addStretch();
    links->addWidget(signUp);
    rows->addLayout(links);
    connect(forgot, &LQLinkLabel::clicked, this, [] {
        LQShell::sharedInstance().exec(LQServiceSettings::sitePage(u"/member/getpassword?_outside=YES"_s));
    });

    auto* const unregistered = new LQSMSUnregisteredVC;
    auto* const newAccount = new LQSignUpVC;
    auto* const password = new LQSignUpPasswordVC;
    for (LQSignInPage* const page : QList<LQSignInPage*>{unregistered, newAccount, password})
        pages_->addWidget(page);
    connect(signUp, &LQLinkLabel::clicked, this, [=, this] { pages_->setCurrentWidget(newAccount); });
    // An answer to a page that was left meanwhile turns no page under the user's hands.
    connect(sms, &LQSMSLoginVC::mobileIsNew, this, [=, this](const LQLoginRepo::Mobile& mobile) {
        if (!sms->isVisible())
            return;
        unregistered->setMobile(mobile);
        pages_->setCurrentWidget(unregistered);
    });
    // Both pages lead to the same password page. It gets the number and the code that were
    // verified, and beforePassword_ is set before the page turns, so that going back returns to
    // the page the user came from.
    for (LQSMSCodePage* const page : QList<LQSMSCodePage*>{unregistered, newAccount}) {
        connect(page, &LQSignInPage::wentBack, this, [this] { pages_->setCurrentWidget(signInSide_); });
        connect(page, &LQSMSCodePage::codeVerified, this,
                [=, this](const LQLoginRepo::Mobile& mobile, const QString& code) {
                    if (pages_->currentWidget() != page)
                        return;
                    password->setMobile(mobile, code);
                    beforePassword_ = page;
                    pages_->setCurrentWidget(password);
                });
    }
    connect(password, &LQSignInPage::wentBack, this, [this] { pages_->setCurrentWidget(beforePassword_); });
    return panel;
}

// A spontaneous event comes from the window system, as when a minimised window is restored. Going
// on there would throw the user out of a half-filled form. When the program itself shows the
// window, it starts over with the QR code.
void LQLoginVC::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    if (event->spontaneous()) // back from another workspace, perhaps with a code to type
        return;
    pages_->setCurrentWidget(signInSide_);
    showQRCodePanel(true);
    qrcode_->setFocus(); // no button is marked before the first key
}

// Minimising is spontaneous and keeps both the detection and what was typed.
void LQLoginVC::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    if (event->spontaneous())
        return;
    qrcode_->stopDetect();
    // What else was typed stays, but whoever opens the window next may be another.
    for (LQInput* const input : findChildren<LQInput*>()) {
        if (input->type() == "password"_L1)
            input->setText({});
    }
    for (LQSMSCodePage* const page : findChildren<LQSMSCodePage*>())
        page->forgetCode();
}

// pages_ is in no layout and has to be placed by hand. At the size hint of 360 by 420 it gets 280
// by 348.
void LQLoginVC::resizeEvent(QResizeEvent*) {
    pages_->setGeometry(rect().marginsRemoved(margins));
}

// The button names the way that isn't showing. The detection runs only while the QR code is the
// chosen way, so each switch has to go through here and not through ways_ directly.
void LQLoginVC::showQRCodePanel(bool shows) {
    ways_->setCurrentIndex(shows ? 0 : 1);
    wayButton_->setTitle(shows ? u"用密码或短信登录"_s : u"扫码登录"_s);
    if (shows)
        qrcode_->reloadAndDetect();
    else
        qrcode_->stopDetect();
}

// Any press counts as having found the button, so the bubble stays away in later runs. At index 0
// the comparison gives false and the input panel comes up; at index 1 it gives true.
void LQLoginVC::toggleLoginWay() {
    platform::UserDefaults::standard().setValue(tipsKey, true);
    tipsBubble_->hide();
    showQRCodePanel(ways_->currentIndex() != 0);
}
