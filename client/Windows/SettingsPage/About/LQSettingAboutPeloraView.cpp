/*
 * Fills a settings section with the version and three buttons in one line and two links below it.
 * Items are placed by hand from left to right, each one starting where the one before it ends plus
 * a gap. The update check is passed on as a signal, while the other two buttons do their work from
 * here.
 */
#include "LQSettingAboutPeloraView.h"

#include "Base/Environment/LQServiceSettings.h"
#include "CacheCleaning.h"
#include "LQFeedbackVC.h"
#include "SettingsPage/LQSettingButton.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Href/LQHref.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

LQSettingAboutPeloraView::LQSettingAboutPeloraView(QWidget* parent) : LQSettingComponentView(120, parent) {
    const auto style = LQStyle::currentStyle();
    auto* const version =
        new LQSecondaryLabel(u"当前版本: "_s + QCoreApplication::applicationVersion(), contentView());
    version->setFont(style->F14);
    version->setGeometry(0, 0, version->sizeHint().width(), 32);

    // The label is as wide as its text, so the buttons move with it: a label 150 wide puts them at
    // 180, 304 and 428.
    int x = version->width() + 30;
    // x is captured by reference and grows by the button's 104 and a gap of 20, so the order of
    // the calls is the order on screen. An action may be a lambda or, as for the update check, a
    // signal that the click is passed on to.
    const auto addButton = [&](const QString& title, const QString& icon, const auto& action) {
        auto* const button = new LQSettingButton(title, icon, contentView());
        button->setGeometry(x, 0, 104, 32);
        connect(button, &LQButton::clicked, this, action);
        x += 124;
    };
    addButton(u"检查更新"_s, u"settings-update"_s, &LQSettingAboutPeloraView::updateCheckRequested);
    addButton(u"清除缓存"_s, u"ic-trash"_s, [] { CacheCleaning::clearAll(); });
    addButton(u"意见反馈"_s, u"settings-help"_s, [] {
        // Has to come before the window opens: showModalWindow() returns only after the page has
        // been shown and closed.
        LQStatistics::markNextPageShowFromControl(u"about.feedback"_s);
        LQFeedbackVC::showModalWindow();
    });

    auto* const terms = new LQTertiaryLinkLabel(u"Pelora音乐服务条款"_s, contentView());
    auto* const mobileApp = new LQTertiaryLinkLabel(u"下载Pelora音乐手机App"_s, contentView());
    LQHref::set(terms, LQServiceSettings::termsUrl());
    LQHref::set(mobileApp, LQServiceSettings::mobileAppUrl());
    int left = 0;
    for (LQLinkLabel* const link : {terms, mobileApp}) {
        link->setFont(style->F14);
        link->setGeometry(left, 50, link->sizeHint().width(), 30);
        left += link->width() + 32;
    }
}
