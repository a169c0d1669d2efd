/*
 * Builds the profile card that LQAccount shows in its popover, with the user's name, marks,
 * membership and actions. The values are read once, in the constructor, so the card doesn't follow
 * later changes of the user. Colours that depend on the style are set in viewDidChangeStyle, and
 * mousePressEvent counts quick clicks to reveal the user id.
 */
#include "LQProfileBriefVC.h"

#include "Account/LQAccount.h"
#include "Base/Environment/LQServiceSettings.h"
#include "LQUserIdentifiesView.h"
#include "Shell/LQShell.h"
#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Popover/LQPopover.h"
#include "Widgets/Style/LQStyle.h"

#include <QApplication>
#include <QDateTime>
#include <QMouseEvent>
#include <QStyleHints>
#include <QVBoxLayout>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int width = 280, avatarSide = 56, secondsOfDay = 86400;

// `path` must have no query of its own, since one is appended here.
void openSite(const QString& path) {
    LQShell::sharedInstance().exec(LQServiceSettings::sitePage(path + "?_outside=YES"_L1));
}

QString renewTitle(const LQUser& user) {
    // A trial is a membership too, so isVip() alone can't tell them apart: grade 0 gets the first
    // title, 10 the second and 30 the third.
    return !user.isVip() ? u"开通"_s : user.isTryingVip() ? u"成为付费会员"_s : u"续费"_s;
}

} // namespace

QString LQProfileBriefVC::vipTips(const LQUser& user, double now) {
    if (!user.isVip())
        return u"尚未开通付费会员"_s;
    const QString name = user.isTryingVip()   ? u"畅听会员"_s
                         : user.isSuperVip()  ? u"SVIP"_s
                         : user.isUlvoOrvix() ? u"Orvix"_s
                                              : u"VIP"_s;
    // Both times are in seconds, and a started day counts as a whole one: 90000 seconds left are
    // about 1.04 days and show as 2.
    return u"%1还有%2天过期"_s.arg(name).arg(qint64(std::ceil((user.vipExpire() - now) / secondsOfDay)));
}

LQProfileBriefVC::LQProfileBriefVC(const LQUser& user) {
    auto* const rows = new QVBoxLayout(this);
    rows->setContentsMargins(20, 20, 20, 12);
    rows->setSpacing(12);

    auto* const avatar = new LQImageView;
    avatar->setFixedSize(avatarSide, avatarSide);
    avatar->setRounded(true);
    avatar->setImageScaling(LQImageView::ScaleToFill);
    avatar->setImageUrl(user.avatar());
    auto* const name = new LQPrimaryLabel(user.nickname());
    name->setTextStyle(u"FB16"_s);
    auto* const badges = new LQUserIdentifiesView;
    badges->setUser(user);
    auto* const level = new LQUserLevelView;
    level->setLevel(user.userLevel());
    auto* const id = new LQLabel(user.userId() + "(ID)"_L1);
    id->setTextStyle(u"F12_CA0"_s);
    id->hide();
    // The label, not the id itself; mousePressEvent shows it later.
    userId_ = id;

    auto* const marks = new QHBoxLayout;
    marks->setSpacing(0);
    marks->addWidget(badges);
    marks->addWidget(level);
    marks->addStretch();
    auto* const who = new QVBoxLayout;
    who->setSpacing(4);
    who->addStretch();
    who->addWidget(name);
    if (user.hasIdentify() || user.isVip())
        who->addLayout(marks);
    who->addWidget(id);
    who->addStretch();
    auto* const top = new QHBoxLayout;
    top->setSpacing(12);
    top->addWidget(avatar);
    top->addLayout(who, 1);
    rows->addLayout(top);

    // The popover goes first: what follows may take its place on the screen.
    const auto addAction = [this](LQButton* button, const std::function<void()>& action) {
        connect(button, &QAbstractButton::clicked, this, [action] {
            // Copied to the stack because closing the popover may destroy this card, and with it
            // the connection that holds `action`.
            const auto then = action;
            LQAccount::dismissUserInfo();
            then();
        });
        return button;
    };
    auto* const membership = new QHBoxLayout;
    membership->addWidget(new LQSecondaryLabel(vipTips(user, double(QDateTime::currentSecsSinceEpoch()))), 1);
    membership->addWidget(addAction(new LQPrimaryButton(renewTitle(user)), [] { openSite(u"/vip"_s); }));
    rows->addLayout(membership);

    // It gets its colour in viewDidChangeStyle.
    line_ = new LQView;
    line_->setFixedHeight(1);
    rows->addWidget(line_);
    auto* const actions = new QHBoxLayout;
    // The id is copied, so the button keeps leading to the user shown here even if LQUser changes.
    actions->addWidget(addAction(new LQTertiaryButton(u"个人主页"_s),
                                 [userId = user.userId()] { openSite(u"/u/"_s + userId); }));
    actions->addStretch();
    actions->addWidget(addAction(new LQTertiaryButton(u"退出登录"_s), LQAccount::logout));
    rows->addLayout(actions);
    // The constant above; without the colons the name would mean QWidget::width().
    setFixedWidth(::width);
}

void LQProfileBriefVC::viewDidChangeStyle() {
    line_->setBackgroundStyle(u"CL1"_s);
    // The card may not be inside a popover, and then only the line is coloured.
    if (LQPopover* const popover = LQPopover::of(this))
        popover->setOverlayColor(LQStyle::currentStyle()->isNight ? Qt::transparent : QColor(242, 242, 242));
}

void LQProfileBriefVC::mousePressEvent(QMouseEvent* event) {
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    // A press within the double-click interval of the one before raises the count, and a later one
    // starts again at 1. With an interval of 400 ms, presses at 0, 300 and 900 ms after a pause
    // count 1, 2 and 1.
    clicks_ =
        now - std::exchange(lastClick_, now) <= QGuiApplication::styleHints()->mouseDoubleClickInterval()
            ? clicks_ + 1
            : 1;
    // Further presses change nothing, as the label stays visible once shown.
    if (clicks_ == 6)
        userId_->show();
    // An accepted press doesn't go on to the parent widget.
    event->accept();
}
