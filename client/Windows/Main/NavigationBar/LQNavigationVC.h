#pragma once

#include "Widgets/Base/LQView.h"

class LQGuidePopover;
class LQImageView;
class LQPrimaryButton;
class LQToolbarButton;

// The bar across the top of the content: history, search, the window's modes
// and the user. It floats over the page; a press on its ground ends typing and
// drags the window.
class LQNavigationVC : public LQView {
    Q_OBJECT
public:
    static constexpr int barHeight = 80;

    // Takes the main search field in.
    explicit LQNavigationVC(QWidget* searchField, QWidget* parent = nullptr);
    ~LQNavigationVC() override;

    void updateNavigationStatus(bool canGoBack, bool canGoForward);
    bool canGoBack() const { return canGoBack_; }
    bool canGoForward() const { return canGoForward_; }
    // Without a nickname nobody is signed in.
    void updateViewWithUser(const std::optional<QString>& nickname, const QString& avatar);

    void viewDidChangeStyle() override;
    bool mouseDownCanMoveWindow() const override { return true; }

signals:
    void goBack();
    void goForward();
    void refresh();
    void miniModeTapped();
    void settingsTapped();
    void loginTapped();
    void userTapped(QWidget* avatar);
    void navigationStatusChanged(bool canGoBack, bool canGoForward);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    LQToolbarButton* addButton(const QString& icon, const QString& toolTip, void (LQNavigationVC::*signal)());
    void layOut();

    bool canGoBack_ = false;
    bool canGoForward_ = false;
    LQToolbarButton* goBackBtn_;
    LQToolbarButton* goForwardBtn_;
    LQToolbarButton* refreshBtn_;
    QWidget* searchInput_;
    LQToolbarButton* miniModeBtn_;
    LQToolbarButton* settingBtn_;
    LQView* separator_;
    LQPrimaryButton* loginBtn_;
    LQToolbarButton* nicknameButton_;
    LQImageView* avatarImageView_;
    std::unique_ptr<LQGuidePopover> settingsGuidePopover_;
};
