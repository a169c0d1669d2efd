/*
 * Shows a QR code and asks once a second whether a phone has scanned and confirmed it.
 * reloadAndDetect keeps a usable code or fetches a new one, startDetect runs the timer, and query
 * hands the answers to handleState. That method sets the texts and the cover, ends the polling
 * when needed and signs in with the confirmed token. used_ marks a code that must not be taken up
 * again; it is cleared when a new one is requested.
 */
#include "LQQRCodeLoginVC.h"

#include "Account/LQAccount.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "platform/NotificationCenter.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
// After two minutes reloadAndDetect replaces a code even if the service hasn't reported it as
// expired.
constexpr qint64 lifetime = 120'000; // ms
constexpr int side = 200;

// Lets the code shine through.
class Cover : public LQPrimaryBackgroundView {
public:
    using LQPrimaryBackgroundView::LQPrimaryBackgroundView;
    QColor prefersBackgroundColor() const override {
        QColor color = LQPrimaryBackgroundView::prefersBackgroundColor();
        color.setAlphaF(0.95F);
        return color;
    }
};

} // namespace

// The state text and the button are children of the cover, which lies on the code, so hiding the
// cover hides them as well.
LQQRCodeLoginVC::LQQRCodeLoginVC(QWidget* parent)
    : QWidget(parent), title_(new LQPrimaryLabel), hint_(new LQSecondaryLabel), code_(new LQImageView),
      cover_(new Cover(code_)), state_(new LQPrimaryLabel(cover_)),
      renewButton_(new LQPrimaryButton(u"刷新"_s, cover_)),
      rescanLink_(new LQTertiaryLinkLabel(u"重新扫码"_s)) {
    title_->setTextStyle(u"FB16"_s);
    code_->setFixedSize(side, side);
    code_->setImageSize({side, side});
    code_->setImageScaling(LQImageView::ScaleToFill);
    code_->setCornerLevel(2);
    code_->setBackgroundColor(Qt::white);
    code_->setAccessibleName(u"登录二维码"_s);
    cover_->resize(side, side);
    state_->setTextStyle(u"F14"_s);
    state_->setAlignment(Qt::AlignCenter);
    // With a side of 200 the text takes y = 62 to 82 and the button starts at (60, 102), so the
    // pair sits around the middle of the code.
    state_->setGeometry(0, side / 2 - 18 - 20, side, 20);
    renewButton_->setGeometry((side - 80) / 2, side / 2 + 2, 80, 30);

    auto* const rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    rows->setSpacing(16);
    rows->addWidget(title_, 0, Qt::AlignCenter);
    rows->addWidget(code_, 0, Qt::AlignCenter);
    auto* const next = new QHBoxLayout;
    next->addWidget(hint_);
    next->addWidget(rescanLink_);
    rows->addLayout(next);
    rows->setAlignment(next, Qt::AlignCenter);

    connect(renewButton_, &QAbstractButton::clicked, this, &LQQRCodeLoginVC::renew);
    connect(rescanLink_, &LQLinkLabel::clicked, this, &LQQRCodeLoginVC::renew);
    connect(&detectTimer_, &QTimer::timeout, this, &LQQRCodeLoginVC::query);
    platform::NotificationCenter::defaultCenter().addObserver(this, LQAccountLoginDismissNotification,
                                                              [this](const auto&) { stopDetect(); });
    // The former user's phone may still agree to the code that it has scanned.
    platform::NotificationCenter::defaultCenter().addObserver(this, LQUserDidChangeNotification,
                                                              [this](const auto&) { used_ = true; });
    handleState(LQLoginRepo::QRCodeWaiting, {});
}

// Reopening the window after 90 seconds goes on with the same code; after 121 seconds, or once
// used_ is set, a new one is requested. The age counts from the request, not from the answer.
void LQQRCodeLoginVC::reloadAndDetect() {
    if (!used_ && age_.elapsed() <= lifetime)
        return startDetect();
    stopDetect();
    used_ = false;
    age_.start();
    // The old code may have signed somebody in: it is neither shown nor asked about again.
    token_.clear();
    code_->setImageUrl({});
    handleState(LQLoginRepo::QRCodeWaiting, {});
    repo_.generateQRCode([this](const QString& url, const QString& token) {
        token_ = token;
        code_->setImageUrl(url);
        // A failed load borrows the expired state, which brings up the cover with its button and
        // sets used_, so the next call loads again. The text has to be set afterwards because
        // handleState writes its own.
        if (token.isEmpty()) {
            handleState(LQLoginRepo::QRCodeExpired, {});
            return state_->setText(u"二维码加载失败"_s);
        }
        handleState(LQLoginRepo::QRCodeWaiting, {});
        // The page may have been hidden while the answer was on its way. Polling then waits until
        // reloadAndDetect is called again.
        if (isVisible())
            startDetect();
    });
}

// Setting used_ gets past the age test, so even a fresh code is replaced.
void LQQRCodeLoginVC::renew() {
    used_ = true;
    reloadAndDetect();
}

// Without a token there is nothing to ask about, as while a new code is loading or after loading
// failed.
void LQQRCodeLoginVC::startDetect() {
    if (!token_.isEmpty())
        detectTimer_.start(1000);
}

void LQQRCodeLoginVC::stopDetect() {
    detectTimer_.stop();
}

void LQQRCodeLoginVC::query() {
    if (std::exchange(querying_, true))
        return; // a slow answer isn't overtaken
    // The token is remembered with the question, so an answer about a replaced code is dropped. So
    // is one that comes after stopDetect, which keeps a hidden window from signing anybody in.
    repo_.queryQRCodeLoginState(token_, [this, asked = token_](int state, const LQHTTPAuthToken& signIn) {
        querying_ = false;
        // What one lost question missed, the next one tells.
        if (state != LQLoginRepo::QRCodeFailed && asked == token_ && detectTimer_.isActive())
            handleState(state, signIn);
    });
}

// Sets everything from the state alone, so it can be called in any order, also without an answer
// from the service. The text for success is set in the other states too, where the hidden cover
// keeps it from showing.
void LQQRCodeLoginVC::handleState(int state, const LQHTTPAuthToken& signIn) {
    const bool scanned = state == LQLoginRepo::QRCodeScanned, expired = state == LQLoginRepo::QRCodeExpired,
               confirmed = state == LQLoginRepo::QRCodeConfirmed;
    title_->setText(scanned ? u"扫码成功"_s : u"扫码登录"_s);
    hint_->setText(scanned ? u"请在手机上确认登录"_s : u"打开手机上的 Pelora，扫一扫登录"_s);
    cover_->setVisible(expired || confirmed);
    state_->setText(expired ? u"二维码已失效"_s : u"登录成功"_s);
    renewButton_->setVisible(expired);
    rescanLink_->setVisible(scanned);
    // Waiting (10000) and scanned (10001) keep the timer going, since a confirmation can still
    // follow. From 10002 to 10006 it stops, and for a confirmed code this also means that one
    // confirmation starts one sign-in.
    if (state >= 10002 && state <= LQLoginRepo::QRCodeConfirmed)
        stopDetect();
    // Added to, never cleared here: a change of user may have set it before this answer came.
    used_ = used_ || expired || confirmed;
    if (!confirmed)
        return;
    // The third value is 0 because this sign-in has no expiry. If it fails, used_ is already true
    // from the confirmation, so reloadAndDetect fetches a new code instead of polling the spent
    // one.
    LQAccount::loginWithToken(
        {signIn.token, signIn.userId, 0}, [](const LQUser&) { LQAccount::dismissLogin(); },
        [self = QPointer(this)](const LQError&) {
            if (self)
                self->reloadAndDetect();
        });
}
