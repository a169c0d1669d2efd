#include "LQTouchBarMaker.h"

#include "AppDelegate.h"
#include "Main/NavigationBar/LQNavigationVC.h"
#include "Player/Service/LQPlayerService.h"
#include "Search/LQSearch.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Style/LQStyle.h"

#include <QHBoxLayout>

using namespace Qt::StringLiterals;

namespace LQTouchBarMaker {

namespace {

const QString viewBack = u"com.pelora.client.view-back"_s;
const QString viewForward = u"com.pelora.client.view-forward"_s;
const QString viewHistory = u"com.pelora.client.view-history"_s;
const QString viewRefresh = u"com.pelora.client.view-refresh"_s;
const QString windowMain = u"com.pelora.client.window-main"_s;
const QString search = u"com.pelora.client.search"_s;
const QString playerPrev = u"com.pelora.client.player-prev"_s;
const QString playerPlay = u"com.pelora.client.player-play"_s;
const QString playerNext = u"com.pelora.client.player-next"_s;
const QString playerFav = u"com.pelora.client.player-fav"_s;
const QStringList playerItems{playerPrev, playerPlay, playerNext, playerFav};

struct Item {
    QString identifier, icon, toolTip;
    std::function<void(LQNavigationVC& history)> action;
};

const std::vector<Item>& items() {
    static const std::vector<Item> all{
        {viewBack, u"nav_go_back"_s, {}, [](auto& history) { emit history.goBack(); }},
        {viewForward, u"nav_go_forward"_s, {}, [](auto& history) { emit history.goForward(); }},
        {viewRefresh, u"nav-refresh"_s, u"刷新页面"_s, [](auto& history) { emit history.refresh(); }},
        {windowMain, u"ic-minimal"_s, {}, [](auto&) { AppDelegate::current().enterOrExitMiniMode(); }},
        {search, u"common-search-inner"_s, u"搜索"_s, [](auto&) { LQSearch::sharedModule().active(); }},
        {playerPrev, u"play-previous"_s, u"播放上一首"_s, {}},
        {playerPlay, u"play-play"_s, u"播放/暂停"_s, {}},
        {playerNext, u"play-next"_s, u"播放下一首"_s, {}},
        {playerFav, u"menu_fav_btn_normal"_s, u"收藏/取消收藏"_s, {}},
    };
    return all;
}

void bindToPlayer(const QString& identifier, LQToolbarButton* button) {
    LQPlayerService& player = LQPlayerService::sharedInstance();
    LQPlayControlTracking::setPlaycontrol_userInfo(button, {{u"source"_s, u"touchbar"_s}});
    if (identifier == playerPrev) {
        player.bindPreviousButton(button);
    } else if (identifier == playerNext) {
        player.bindNextButton(button);
    } else if (identifier == playerFav) {
        QObject::connect(button, &LQButton::toggled, button, [button](bool isFavorite) {
            button->setIcon(isFavorite ? u"favorite_normal"_s : u"menu_fav_btn_normal"_s);
            button->setRestingColor(isFavorite ? LQStyle::currentStyle()->CA0 : QColor());
        });
        player.bindFavoriteButton(button);
    } else {
        QObject::connect(button, &LQButton::toggled, button, [button](bool isPlaying) {
            button->setIcon(isPlaying ? u"play-pause"_s : u"play-play"_s);
        });
        player.bindPlayButton(button);
    }
}

std::unique_ptr<QWidget> makeHistoryGroup(LQNavigationVC& history) {
    auto group = std::make_unique<QWidget>();
    group->setToolTip(u"访问历史"_s);
    auto* const layout = new QHBoxLayout(group.get());
    layout->setContentsMargins({});
    layout->setSpacing(1);
    for (const QString& identifier : {viewBack, viewForward})
        layout->addWidget(makeItemForIdentifier(identifier, history).release());
    return group;
}

} // namespace

LQTouchBar makeDefaultTouchBar() {
    return {QStringList{viewHistory, viewRefresh, search, space} + playerItems + QStringList{space},
            playerItems,
            {viewHistory, viewRefresh, search, space}};
}

LQTouchBar makeControlTouchBar() {
    return {QStringList{space} + playerItems + QStringList{space}, {}, {}};
}

LQTouchBar makeMiniTouchBar() {
    return {QStringList{windowMain, space} + playerItems + QStringList{space}, {}, {}};
}

LQTouchBar makePlaylistTouchBar(bool immersivePlayerPresented) {
    return immersivePlayerPresented ? makeControlTouchBar() : makeDefaultTouchBar();
}

std::unique_ptr<QWidget> makeItemForIdentifier(const QString& identifier, LQNavigationVC& history) {
    if (identifier == viewHistory)
        return makeHistoryGroup(history);
    auto button = std::make_unique<LQToolbarButton>();
    button->setFixedSize(72, 30);
    const auto item = std::ranges::find(items(), identifier, &Item::identifier);
    if (item == items().end())
        return button;
    button->setIcon(item->icon);
    button->setToolTip(item->toolTip);
    if (item->action)
        QObject::connect(button.get(), &LQButton::clicked, &history,
                         [&history, item] { item->action(history); });
    else
        bindToPlayer(identifier, button.get());
    if (identifier == viewBack || identifier == viewForward) {
        const auto update = [&history, button = button.get(), back = identifier == viewBack] {
            button->setEnabled(back ? history.canGoBack() : history.canGoForward());
        };
        QObject::connect(&history, &LQNavigationVC::navigationStatusChanged, button.get(), update);
        update();
    }
    return button;
}

} // namespace LQTouchBarMaker
