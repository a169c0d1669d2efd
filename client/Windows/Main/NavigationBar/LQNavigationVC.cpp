#include "LQNavigationVC.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Guide/LQGuidePopover.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Style/LQStyle.h"

#include <QMouseEvent>

namespace {

constexpr int buttonSide = 24;
constexpr int avatarSide = 32;
constexpr int loginWidth = 80;
constexpr int mostNicknameWidth = 120;

// The picture of a user without one.
QImage defaultAvatar() {
    return LQImageUtils::imageNamed(QStringLiteral("common-mascot-head"));
}

} // namespace

LQNavigationVC::LQNavigationVC(QWidget* searchField, QWidget* parent)
    : LQBlurView(parent),
      goBackBtn(addButton(QStringLiteral("nav_go_back"), QStringLiteral("后退"), &LQNavigationVC::goBack)),
      goForwardBtn(
          addButton(QStringLiteral("nav_go_forward"), QStringLiteral("前进"), &LQNavigationVC::goForward)),
      refreshBtn(
          addButton(QStringLiteral("nav-refresh"), QStringLiteral("重新加载此页"), &LQNavigationVC::refresh)),
      searchInput(searchField),
      miniModeBtn(addButton(QStringLiteral("ic-minimal"), QStringLiteral("切换到最小化模式"),
                            &LQNavigationVC::miniModeTapped)),
      settingBtn(addButton(QStringLiteral("ic-setting"), QStringLiteral("打开设置页面"),
                           &LQNavigationVC::settingsTapped)),
      separator(new LQView(this)), loginBtn(new LQPrimaryButton(QStringLiteral("登录Pelora"), this)),
      nicknameButton(new LQToolbarButton(this)), avatarImageView(new LQImageView(this)) {
    searchInput->setParent(this);
    loginBtn->setCornerRadius(buttonSide / 2.0);
    connect(loginBtn, &LQButton::clicked, this, &LQNavigationVC::loginTapped);

    avatarImageView->setRounded(true);
    avatarImageView->setImageSize({avatarSide, avatarSide});
    avatarImageView->setImageScaling(LQImageView::ScaleToFill);
    avatarImageView->setPlaceholderImage(defaultAvatar());
    avatarImageView->setAttribute(Qt::WA_TransparentForMouseEvents);
    // One control: the picture is part of the name's button.
    nicknameButton->setToolTip(QStringLiteral("查看个人信息"));
    nicknameButton->setImagePosition(LQButton::ImageLeft);
    nicknameButton->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(nicknameButton, &LQButton::clicked, this, [this] { emit userTapped(nicknameButton); });

    // As they stand; by itself the order is that of their making.
    QWidget* before = refreshBtn;
    for (QWidget* const next :
         std::initializer_list<QWidget*>{searchInput, loginBtn, nicknameButton, settingBtn, miniModeBtn}) {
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

void LQNavigationVC::showFeatures(const Features& features) {
    canLogin = features.login;
    loginBtn->setVisible(canLogin && nicknameButton->isHidden());
    settingBtn->setVisible(features.settings);
    miniModeBtn->setVisible(features.miniMode);
    separator->setVisible(features.login && (features.settings || features.miniMode));
    layOut();
}

void LQNavigationVC::updateNavigationStatus(bool canGoBack, bool canGoForward) {
    goBackBtn->setEnabled(canGoBack);
    goForwardBtn->setEnabled(canGoForward);
    emit navigationStatusChanged(canGoBack, canGoForward);
}

void LQNavigationVC::updateViewWithUser(const std::optional<QString>& nickname, const QString& avatar) {
    loginBtn->setVisible(canLogin && !nickname);
    nicknameButton->setVisible(nickname.has_value());
    avatarImageView->setVisible(nickname.has_value());
    if (nickname) {
        nicknameButton->setTitle(*nickname);
        avatarImageView->setImageUrl(avatar);
        if (avatar.isEmpty())
            avatarImageView->setImage(defaultAvatar());
    }
    layOut();
}

void LQNavigationVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    setTranslucent(style->isNight);
    setOverlayColor(style->isNight ? QColor(Qt::transparent) : style->CW0);
    separator->setBackgroundColor(style->isNight ? style->CB3 : style->separatorColor);
    LQBlurView::viewDidChangeStyle();
}

void LQNavigationVC::layOut() {
    const auto place = [this](QWidget* widget, int left, int width, int height) {
        widget->setGeometry(left, (this->height() - height) / 2, width, height);
        return left + width;
    };
    int right = place(goBackBtn, 24, buttonSide, buttonSide);
    right = place(goForwardBtn, right, buttonSide, buttonSide);
    right = place(refreshBtn, right + 18, buttonSide, buttonSide);
    const int searchLeft = right + 16;

    int left = width() - 25;
    for (LQToolbarButton* const button : {miniModeBtn, settingBtn}) {
        if (button->isHidden())
            continue;
        place(button, left - buttonSide, buttonSide, buttonSide);
        left -= buttonSide + 16;
    }
    if (!separator->isHidden()) {
        place(separator, left - 1, 1, 16);
        left -= 1 + 16;
    }
    place(loginBtn, left - loginWidth, loginWidth, buttonSide);
    const int nameWidth = std::min(mostNicknameWidth, nicknameButton->sizeHint().width());
    const int userLeft = left - nameWidth - 10 - avatarSide;
    place(nicknameButton, userLeft, nameWidth + 10 + avatarSide, avatarSide);
    place(avatarImageView, userLeft, avatarSide, avatarSide);
    avatarImageView->raise();
    const int searchRight = (loginBtn->isHidden() ? userLeft : left - loginWidth) - 16;
    place(searchInput, searchLeft, std::clamp(searchRight - searchLeft, 0, 264), 32);
}

void LQNavigationVC::resizeEvent(QResizeEvent* event) {
    LQBlurView::resizeEvent(event);
    layOut();
}

void LQNavigationVC::mousePressEvent(QMouseEvent* event) {
    // Ends typing. With nobody in its place, the window would pick a button by itself.
    setFocus(Qt::MouseFocusReason);
    event->ignore(); // the window drags itself
}

void LQNavigationVC::showEvent(QShowEvent* event) {
    LQBlurView::showEvent(event);
    if (settingsGuidePopover || settingBtn->isHidden())
        return;
    settingsGuidePopover =
        std::make_unique<LQGuidePopover>(QStringLiteral("7.0.6"), QStringLiteral("settings"));
    settingsGuidePopover->setTips(QStringLiteral("设置在这里哦~"));
    // Once the window is on the screen; a popover needs a place to point at.
    QMetaObject::invokeMethod(
        this,
        [this] { settingsGuidePopover->showRelativeToRect(settingBtn->rect(), settingBtn, Qt::BottomEdge); },
        Qt::QueuedConnection);
}
