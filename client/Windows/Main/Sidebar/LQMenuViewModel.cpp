#include "LQMenuViewModel.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Utils/LQURLUtils.h"
#include "Neighbours/Neighbours.h"
#include "Shell/HostedPages.h"
#include "Shell/LQShell.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/NotificationCenter.h"

#include <QDateTime>
#include <QUrlQuery>

using Group = LQGroupMenuItem;

namespace {

// What tells one page of the sidebar from another: not the host, which follows
// the environment, and of a song list's page only the list.
QUrl comparable(const QUrl& url) {
    if (HostedPages::identifierOf(url) == QLatin1String("playlist-detail"))
        return LQMenuViewModel::songCollectURL(LQURLUtils::parameters(url)[QStringLiteral("id")].toString());
    return HostedPages::onCurrentHost(url);
}

LQMenuItemPtr songList(const QString& title, const QString& cover, const QString& identifier) {
    auto menu = std::make_shared<LQMenuItem>(LQMenuItem::Entry, title, cover,
                                             LQMenuViewModel::songCollectURL(identifier));
    menu->value = identifier;
    return menu;
}

} // namespace

QUrl LQMenuViewModel::urlForPageIdentifier(const QString& identifier, bool needsLogin) {
    QVariantMap parameters{{QStringLiteral("t"), QDateTime::currentSecsSinceEpoch()}};
    if (needsLogin)
        parameters[QStringLiteral("_login")] = 1;
    const auto& environment = LQEnvironment::environment();
    if (environment.type() != LQEnvironment::Local)
        return HostedPages::page(identifier, parameters);
    // A page under development is served by itself, at the root.
    QUrl url = environment.webBaseURL();
    url.setPath(u'/' + identifier + QLatin1String("/index.html"));
    return LQURLUtils::remakeURL(url, parameters);
}

QUrl LQMenuViewModel::songCollectURL(const QString& identifier) {
    return HostedPages::page(QStringLiteral("playlist-detail"), {{QStringLiteral("id"), identifier}});
}

QUrl LQMenuViewModel::songCollectEditURL(const QString& identifier) {
    return HostedPages::page(QStringLiteral("playlist-edit"),
                             identifier.isEmpty() ? QVariantMap()
                                                  : QVariantMap{{QStringLiteral("id"), identifier}});
}

LQMenuViewModel::LQMenuViewModel(Neighbours& neighbours, QObject* parent)
    : QObject(parent), m_neighbours(neighbours) {
    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQUserDidChangeNotification, [this](const auto&) { sessionUserDidChange(); });
    center.addObserver(this, LQUserCollectDidChangeNotification,
                       [this](const auto& change) { favoriteCollectChange(change.userInfo); });
    center.addObserver(this, LQSongDownloadCountNotification, [this](const auto& change) {
        songDownloadCountChanged(change.userInfo[QStringLiteral("count")].toInt());
    });

    for (int type = 0; type < 4; ++type)
        m_groups[size_t(type)] = std::make_shared<Group>(Group::BusinessType(type));

    const struct {
        Group::BusinessType group;
        const char16_t* title;
        const char* page;
        bool needsLogin;
        const char* image;
    } fixed[] = {
        {Group::MusicLibrary, u"发现音乐", "index", false, "menu_discover_btn_normal"},
        {Group::MusicLibrary, u"歌单", "playlist", false, "menu_collect_btn_normal"},
        {Group::MusicLibrary, u"排行榜", "toplist", false, "menu_billboard_btn_normal"},
        {Group::MyMusic, u"本地歌曲", "local-song", false, "menu_local_btn_normal"},
        {Group::MyMusic, u"最近播放", "recentplay", true, "menu_recent_btn_normal"},
        {Group::MyMusic, u"我的收藏", "collect", true, "menu_fav_btn_normal"},
        {Group::MyMusic, u"已购音乐", "purchased", true, "menu_buy_btn_normal"},
    };
    for (const auto& entry : fixed)
        group(entry.group)
            .addMenu(std::make_shared<LQMenuItem>(
                LQMenuItem::Entry, QString::fromUtf16(entry.title), QString::fromLatin1(entry.image),
                urlForPageIdentifier(QString::fromLatin1(entry.page), entry.needsLogin)));
    rebuildAllMenus();
}

void LQMenuViewModel::rebuildAllMenus() {
    m_allMenus.clear();
    for (const auto& group : m_groups) {
        if (group->holdsSongLists() && !m_neighbours.account->isLogin())
            continue;
        m_allMenus.push_back(group);
        if (group->isExpand || !group->holdsSongLists())
            m_allMenus.insert(m_allMenus.end(), group->subMenus().begin(), group->subMenus().end());
    }
    if (!m_selectedKey.isEmpty()) {
        const auto selected =
            std::ranges::find(m_allMenus, m_selectedKey, [](const auto& menu) { return menu->uniqueKey(); });
        m_currentSelectIndex = selected == m_allMenus.end() ? -1 : int(selected - m_allMenus.begin());
        for (size_t i = 0; i < m_allMenus.size(); ++i)
            m_allMenus[i]->selected = int(i) == m_currentSelectIndex;
    }
    emit menusChanged();
}

int LQMenuViewModel::canSelectMenu(const QUrl& url) const {
    const QUrl wanted = comparable(url);
    const auto found = std::ranges::find_if(m_allMenus, [&](const LQMenuItemPtr& menu) {
        return menu->type == LQMenuItem::Entry && comparable(menu->actionURL) == wanted;
    });
    return found == m_allMenus.end() ? -1 : int(found - m_allMenus.begin());
}

void LQMenuViewModel::setSelected(int index, bool selected) {
    if (index < 0 || m_allMenus[size_t(index)]->selected == selected)
        return;
    m_allMenus[size_t(index)]->selected = selected;
    emit menuChanged(index);
}

void LQMenuViewModel::selectMenu(int index, bool logHistory) {
    const bool leads =
        index >= 0 && index < int(m_allMenus.size()) && m_allMenus[size_t(index)]->type == LQMenuItem::Entry;
    if (index == m_currentSelectIndex || (index != -1 && !leads))
        return;
    setSelected(m_currentSelectIndex, false);
    m_currentSelectIndex = index;
    m_selectedKey = leads ? m_allMenus[size_t(index)]->uniqueKey() : QString();
    if (!leads)
        return;
    setSelected(index, true);
    emit pageRequested(m_allMenus[size_t(index)]->actionURL, logHistory);
}

void LQMenuViewModel::show(Group::BusinessType type, const QVariantList& lists) {
    if (!m_neighbours.account->isLogin())
        return; // gone while the answer was on its way
    group(type).clear();
    for (const QVariant& list : lists) {
        const QVariantMap fields = list.toMap();
        group(type).addMenu(songList(fields[QStringLiteral("collectName")].toString(),
                                     fields[QStringLiteral("collectLogo")].toString(),
                                     fields[QStringLiteral("listId")].toString()));
    }
    rebuildAllMenus();
}

void LQMenuViewModel::syncMyListFromServer() {
    m_neighbours.songCollect->queryMySongCollect(
        [self = QPointer(this)](bool success, const QVariantList& lists) {
            if (self && success)
                self->show(Group::MySongLists, lists);
        });
}

void LQMenuViewModel::syncMyFavListFromServer() {
    m_neighbours.songCollect->queryMyFavSongCollect(
        [self = QPointer(this)](bool success, const QVariantList& lists) {
            if (self && success)
                self->show(Group::FavoriteSongLists, lists);
        });
}

void LQMenuViewModel::deleteCollect(const QString& identifier) {
    m_neighbours.songCollect->deleteCollect(identifier, [self = QPointer(this), identifier](bool success) {
        if (!self)
            return;
        if (!success)
            return LQToast::show(QStringLiteral("歌单删除失败"));
        self->group(Group::MySongLists).deleteMenu(identifier);
        self->rebuildAllMenus();
    });
}

void LQMenuViewModel::unFavCollect(const QString& identifier) {
    m_neighbours.songCollect->unFavoriteCollect(
        identifier, [self = QPointer(this), identifier](bool success) {
            if (!self || !success)
                return;
            self->group(Group::FavoriteSongLists).deleteMenu(identifier);
            self->rebuildAllMenus();
        });
}

void LQMenuViewModel::setExpand(Group::BusinessType type, bool expand) {
    if (!group(type).holdsSongLists())
        return;
    group(type).isExpand = expand;
    rebuildAllMenus();
}

void LQMenuViewModel::sessionUserDidChange() {
    if (m_neighbours.account->isLogin()) {
        rebuildAllMenus();
        syncMyListFromServer();
        syncMyFavListFromServer();
        return;
    }
    const bool onFoldedList = m_currentSelectIndex == -1 && !m_selectedKey.isEmpty();
    const bool staysOnPage =
        !onFoldedList && m_currentSelectIndex >= -1 && m_currentSelectIndex <= 3 && m_currentSelectIndex != 0;
    group(Group::MySongLists).clear();
    group(Group::FavoriteSongLists).clear();
    rebuildAllMenus();
    if (!staysOnPage)
        LQShell::sharedInstance().exec(QStringLiteral("lqcommand://tab"),
                                       {{QStringLiteral("index"), 1}, {QStringLiteral("logHistory"), true}});
}

void LQMenuViewModel::favoriteCollectChange(const QVariantMap& userInfo) {
    const QVariant id = userInfo[QStringLiteral("id")];
    const QVariant type = userInfo[QStringLiteral("type")];
    const QString action = userInfo[QStringLiteral("action")].toString();
    if (!id.isValid() || !type.isValid() || action.isEmpty()) {
        syncMyListFromServer();
        syncMyFavListFromServer();
        return;
    }
    if (type.toString() != QLatin1String("collect"))
        return;
    if (action == QLatin1String("favorite"))
        return syncMyFavListFromServer();
    const auto list = songList(userInfo[QStringLiteral("title")].toString(),
                               userInfo[QStringLiteral("logo")].toString(), id.toString());
    if (action == QLatin1String("unfavorite"))
        group(Group::FavoriteSongLists).deleteMenu(list->value);
    else if (action == QLatin1String("create"))
        group(Group::MySongLists).insertMenu(list);
    else if (action == QLatin1String("update"))
        group(Group::MySongLists).updateMenu(*list);
    else
        return;
    rebuildAllMenus();
}

void LQMenuViewModel::songDownloadCountChanged(int count) {
    const auto found = std::ranges::find(m_allMenus, QStringLiteral("本地歌曲"), &LQMenuItem::title);
    if (found == m_allMenus.end())
        return;
    (*found)->badgeValue = count > 0 ? QString::number(count) : QString();
    emit menuChanged(int(found - m_allMenus.begin()));
}
