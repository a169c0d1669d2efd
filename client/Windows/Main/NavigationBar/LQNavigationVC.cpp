#include "LQNavigationVC.h"

#include "Widgets/Base/LQShowWhatFits.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Guide/LQGuidePopover.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Style/LQStyle.h"

#include <QMouseEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int buttonSide = 24;
constexpr int avatarSide = 32;
constexpr int loginWidth = 80;
constexpr int mostNicknameWidth = 120;
constexpr int leastSearchWidth = 120;

// The picture of a user without one.
QImage defaultAvatar() {
    return LQImageUtils::imageNamed(u"common-mascot-head"_s);
}

} // namespace

LQNavigationVC::LQNavigationVC(QWidget* searchField, QWidget* parent)
    : LQView(parent), goBackBtn_(addButton(u"nav_go_back"_s, u"后退"_s, &LQNavigationVC::goBack)),
      goForwardBtn_(addButton(u"nav_go_forward"_s, u"前进"_s, &LQNavigationVC::goForward)),
      refreshBtn_(addButton(u"nav-refresh"_s, u"重新加载此页"_s, &LQNavigationVC::refresh)),
      searchInput_(searchField),
      miniModeBtn_(addButton(u"ic-minimal"_s, u"切换到迷你模式"_s, &LQNavigationVC::miniModeTapped)),
      settingBtn_(addButton(u"ic-setting"_s, u"打开设置页面"_s, &LQNavigationVC::settingsTapped)),
      separator_(new LQView(this)), loginBtn_(new LQPrimaryButton(u"登录Pelora"_s, this)),
      nicknameButton_(new LQToolbarButton(this)), avatarImageView_(new LQImageView(this)) {
    searchInput_->setParent(this);
    loginBtn_->setCornerRadius(buttonSide / 2.0);
    connect(loginBtn_, &LQButton::clicked, this, &LQNavigationVC::loginTapped);
    connect(refreshBtn_, &LQButton::clicked, this, [this] {
        if (searchInput_->hasFocus())
            setFocus(); // ends typing
    });

    avatarImageView_->setRounded(true);
    avatarImageView_->setImageSize({avatarSide, avatarSide});
    avatarImageView_->setImageScaling(LQImageView::ScaleToFill);
    avatarImageView_->setPlaceholderImage(defaultAvatar());
    avatarImageView_->setAttribute(Qt::WA_TransparentForMouseEvents);
    // One control: the picture is part of the name's button.
    nicknameButton_->setToolTip(u"查看个人信息"_s);
    nicknameButton_->setImagePosition(LQButton::ImageLeft);
    nicknameButton_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(nicknameButton_, &LQButton::clicked, this, [this] { emit userTapped(nicknameButton_); });

    // As they stand; by itself the order is that of their making.
    QWidget* before = refreshBtn_;
    for (QWidget* const next : std::initializer_list<QWidget*>{searchInput_, loginBtn_, nicknameButton_,
                                                               settingBtn_, miniModeBtn_}) {
        setTabOrder(before, next);
        before = next;
    }

    updateNavigationStatus(false, false);
    updateViewWithUser({}, {});
}

LQNavigationVC::~LQNavigationVC() = default;

LQToolbarButton* LQNavigationVC::addButton(const QString& icon, const QString& toolTip,
                                           void (LQNavigationVC::*signal)()) {
    auto* const button = new LQToolbarButton(icon, this);
    button->setToolTip(toolTip);
    button->setAccessibleName(toolTip);
    connect(button, &LQButton::clicked, this, signal);
    return button;
}

void LQNavigationVC::updateNavigationStatus(bool canGoBack, bool canGoForward) {
    canGoBack_ = canGoBack;
    canGoForward_ = canGoForward;
    goBackBtn_->setEnabled(canGoBack);
    goForwardBtn_->setEnabled(canGoForward);
    emit navigationStatusChanged(canGoBack, canGoForward);
}

void LQNavigationVC::updateViewWithUser(const std::optional<QString>& nickname, const QString& avatar) {
    QWidget *shown = loginBtn_, *gone = nicknameButton_;
    if (nickname)
        std::swap(shown, gone);
    shown->show();
    if (window()->focusWidget() == gone)
        shown->setFocus(); // else the settings' button has the keyboard
    gone->hide();
    avatarImageView_->setVisible(nickname.has_value());
    if (nickname) {
        nicknameButton_->setTitle(*nickname);
        avatarImageView_->setImageUrl(avatar);
        if (avatar.isEmpty())
            avatarImageView_->setImage(defaultAvatar());
    }
    layOut();
}

void LQNavigationVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    setBackgroundColor(style->CC1); // pages scroll below it, and nothing here could blur them
    separator_->setBackgroundColor(style->isNight ? style->CB3 : style->separatorColor);
}

void LQNavigationVC::layOut() {
    const auto place = [this](QWidget* widget, int left, int width, int height) {
        widget->setGeometry(left, (this->height() - height) / 2, width, height);
        return left + width;
    };
    int right = place(goBackBtn_, 24, buttonSide, buttonSide);
    int left = width() - 25;
    const int userWidth = loginBtn_->isHidden() ? 10 + avatarSide : loginWidth;
    LQShowWhatFits(left - userWidth - 16 - right, {{searchInput_, 16 + leastSearchWidth},
                                                   {settingBtn_, buttonSide + 16},
                                                   {refreshBtn_, 18 + buttonSide},
                                                   {goForwardBtn_, buttonSide},
                                                   {miniModeBtn_, buttonSide + 16},
                                                   {separator_, 1 + 16}});
    if (!goForwardBtn_->isHidden())
        right = place(goForwardBtn_, right, buttonSide, buttonSide);
    if (!refreshBtn_->isHidden())
        right = place(refreshBtn_, right + 18, buttonSide, buttonSide);
    const int searchLeft = right + 16;

    for (LQToolbarButton* const button : {miniModeBtn_, settingBtn_}) {
        if (button->isHidden())
            continue;
        place(button, left - buttonSide, buttonSide, buttonSide);
        left -= buttonSide + 16;
    }
    if (!separator_->isHidden()) {
        place(separator_, left - 1, 1, 16);
        left -= 1 + 16;
    }
    place(loginBtn_, left - loginWidth, loginWidth, buttonSide);
    const int nameWidth = std::clamp(left - userWidth - 16 - leastSearchWidth - searchLeft, 0,
                                     std::min(mostNicknameWidth, nicknameButton_->sizeHint().width()));
    const int userLeft = left - nameWidth - 10 - avatarSide;
    place(nicknameButton_, userLeft, nameWidth + 10 + avatarSide, avatarSide);
    place(avatarImageView_, userLeft, avatarSide, avatarSide);
    avatarImageView_->raise();
    const int searchRight = (loginBtn_->isHidden() ? userLeft : left - loginWidth) - 16;
    place(searchInput_, searchLeft, std::clamp(searchRight - searchLeft, 0, 264), 32);
}

void LQNavigationVC::resizeEvent(QResizeEvent* event) {
    LQView::resizeEvent(event);
    layOut();
}

void LQNavigationVC::mousePressEvent(QMouseEvent* event) {
    // Ends typing. With nobody in its place, the window would pick a button by itself.
    setFocus(Qt::MouseFocusReason);
    event->ignore(); // the window drags itself
}

void LQNavigationVC::showEvent(QShowEvent* event) {
    LQView::showEvent(event);
    if (settingsGuidePopover_ || settingBtn_->isHidden())
        return;
    settingsGuidePopover_ = std::make_unique<LQGuidePopover>(u"7.0.6"_s, u"settings"_s);
    settingsGuidePopover_->setTips(u"设置在这里哦~"_s);
    // Once the window is on the screen; a popover needs a place to point at.
    QMetaObject::invokeMethod(
        this,
        [this] {
            settingsGuidePopover_->showRelativeToRect(settingBtn_->rect(), settingBtn_, Qt::BottomEdge);
        },
        Qt::QueuedConnection);
}
