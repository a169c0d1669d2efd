/*
 * Keeps the sidebar's rows as four groups and flattens them into one list, whose positions are the
 * indices used by the view and by the selection. Whatever alters a group's children or its fold
 * state must call rebuildAllMenus, which writes the list anew, finds the selected row again by its
 * key and emits menusChanged; a change to a single row emits menuChanged instead. Song lists come
 * from the service asynchronously and are shown just while somebody is signed in. Notifications
 * about the user, the collections and the download count arrive here and end in one of these two
 * signals.
 */
#include "LQMenuViewModel.h"

#include "Account/LQUser.h"
#include "Base/Environment/LQEnvironment.h"
#include "Base/Utils/LQURLUtils.h"
#include "Downloads/LQSongDownloadManager.h"
#include "Shell/HostedPages.h"
#include "Shell/LQShell.h"
#include "SongLists/LQSongCollectService.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/NotificationCenter.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

using Group = LQGroupMenuItem;

namespace {

// What tells one page of the sidebar from another: not the host, which follows
// the environment, and of a song list's page only the list.
QUrl comparable(const QUrl& url) {
    // Rebuilding the address from the id alone lets a link to a list with further parameters find
    // its row.
    if (HostedPages::identifierOf(url) == "playlist-detail"_L1)
        return LQMenuViewModel::songCollectURL(LQURLUtils::parameters(url)[u"id"_s].toString());
    return HostedPages::onCurrentHost(url);
}

LQMenuItemPtr songList(const QString& title, const QString& cover, const QString& identifier) {
    auto menu = std::make_shared<LQMenuItem>(LQMenuItem::Entry, title, cover,
                                             LQMenuViewModel::songCollectURL(identifier));
    // The value is what updateMenu and deleteMenu search by, and its presence tells a song list
    // from a fixed entry.
    menu->value = identifier;
    return menu;
}

} // namespace

QUrl LQMenuViewModel::urlForPageIdentifier(const QString& identifier, bool needsLogin) {
    // The time makes addresses built in different seconds differ. The fixed entries get theirs
    // once, in the constructor, so their uniqueKey stays the same as long as the model lives.
    QVariantMap parameters{{u"t"_s, QDateTime::currentSecsSinceEpoch()}};
    if (needsLogin)
        parameters[u"_login"_s] = 1;
    const auto& environment = LQEnvironment::environment();
    if (environment.type() != LQEnvironment::Local)
        return HostedPages::page(identifier, parameters);
    // A page under development is served by itself, at the root.
    QUrl url = environment.webBaseURL();
    // Replaces the path of the base address: "toplist" becomes "/toplist/index.html".
    url.setPath(u'/' + identifier + "/index.html"_L1);
    return LQURLUtils::remakeURL(url, parameters);
}

QUrl LQMenuViewModel::songCollectURL(const QString& identifier) {
    return HostedPages::page(u"playlist-detail"_s, {{u"id"_s, identifier}});
}

QUrl LQMenuViewModel::songCollectEditURL(const QString& identifier) {
    // Without an identifier the page opens for a new list, as the heading's create button wants
    // it.
    return HostedPages::page(u"playlist-edit"_s,
                             identifier.isEmpty() ? QVariantMap() : QVariantMap{{u"id"_s, identifier}});
}

LQMenuViewModel::LQMenuViewModel(LQSongCollectService& songLists, QObject* parent)
    : QObject(parent), songLists_(songLists) {
    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQUserDidChangeNotification, [this](const auto&) { sessionUserDidChange(); });
    center.addObserver(this, LQUserCollectDidChangeNotification,
                       [this](const auto& change) { favoriteCollectChange(change.userInfo); });
    center.addObserver(this, LQSongDownloadCountNotification, [this](const auto& change) {
        songDownloadCountChanged(change.userInfo[u"count"_s].toInt());
    });

    // A group's place in groups_ is its type, and rebuildAllMenus walks them in this order, so the
    // enum also sets the order on screen.
    for (int type = 0; type < 4; ++type)
        groups_[size_t(type)] = std::make_shared<Group>(Group::BusinessType(type));

    // Children appear in the order given here. needsLogin ends up as "_login" in the address,
    // where LQMenuVC looks for it on a click.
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
    // With the headings counted, the library's pages get the indices 1 to 3 and those of the
    // second group 5 to 8; sessionUserDidChange relies on the first range.
    for (const auto& entry : fixed)
        group(entry.group)
            .addMenu(std::make_shared<LQMenuItem>(
                LQMenuItem::Entry, QString::fromUtf16(entry.title), QString::fromLatin1(entry.image),
                urlForPageIdentifier(QString::fromLatin1(entry.page), entry.needsLogin)));
    rebuildAllMenus();
}

void LQMenuViewModel::rebuildAllMenus() {
    allMenus_.clear();
    for (const auto& group : groups_) {
        // Signed out, the two song list groups lose their headings too, not just their children.
        if (group->holdsSongLists() && !LQUser::currentUser().isLogin())
            continue;
        allMenus_.push_back(group);
        if (group->isExpand || !group->holdsSongLists())
            allMenus_.insert(allMenus_.end(), group->subMenus().begin(), group->subMenus().end());
    }
    // Indices shift when rows come, go or fold, so the selection is found again by key. Without a
    // key no row is marked and the index stays as it was.
    const bool isSelected = !selectedKey_.isEmpty();
    if (isSelected) {
        const auto selected =
            std::ranges::find(allMenus_, selectedKey_, [](const auto& menu) { return menu->uniqueKey(); });
        // A selected list in a folded group gives -1 here, but its key is kept, so unfolding the
        // group marks it again.
        currentSelectIndex_ = selected == allMenus_.end() ? -1 : int(selected - allMenus_.begin());
    }
    // Sets the flags without menuChanged for each row, as menusChanged below has all rows bound
    // again.
    for (size_t i = 0; i < allMenus_.size(); ++i)
        allMenus_[i]->selected = isSelected && int(i) == currentSelectIndex_;
    emit menusChanged();
}

int LQMenuViewModel::canSelectMenu(const QUrl& url) const {
    const QUrl wanted = comparable(url);
    const auto found = std::ranges::find_if(allMenus_, [&](const LQMenuItemPtr& menu) {
        // Headings have an empty address and lead nowhere, so they are left out by type.
        return menu->type == LQMenuItem::Entry && comparable(menu->actionURL) == wanted;
    });
    return found == allMenus_.end() ? -1 : int(found - allMenus_.begin());
}

void LQMenuViewModel::setSelected(int index, bool selected) {
    // The current index is negative while no visible row is selected, so there may be nothing to
    // unmark.
    if (index < 0 || allMenus_[size_t(index)]->selected == selected)
        return;
    allMenus_[size_t(index)]->selected = selected;
    emit menuChanged(index);
}

void LQMenuViewModel::selectMenu(int index, bool logHistory) {
    if (index == -1)
        selectedKey_.clear(); // also of a row out of sight, whose index is -1 already
    const bool leads =
        index >= 0 && index < int(allMenus_.size()) && allMenus_[size_t(index)]->type == LQMenuItem::Entry;
    // Selecting the current row again requests no page. A heading or an index past the end leaves
    // the selection alone, while -1 goes on and takes the mark away.
    if (index == currentSelectIndex_ || (index != -1 && !leads))
        return;
    // The old row has to be unmarked before its index is overwritten.
    setSelected(currentSelectIndex_, false);
    currentSelectIndex_ = index;
    selectedKey_ = leads ? allMenus_[size_t(index)]->uniqueKey() : QString();
    if (!leads)
        return;
    setSelected(index, true);
    // Comes last, so that listeners find the new selection already in place.
    emit pageRequested(allMenus_[size_t(index)]->actionURL, logHistory);
}

void LQMenuViewModel::show(Group::BusinessType type, const QVariantList& lists) {
    if (!LQUser::currentUser().isLogin())
        return; // gone while the answer was on its way
    // The rows are replaced by new objects. A selected list stays selected, because the same
    // identifier gives the same address and so the same key.
    group(type).clear();
    for (const QVariant& list : lists) {
        const QVariantMap fields = list.toMap();
        group(type).addMenu(songList(fields[u"collectName"_s].toString(), fields[u"collectLogo"_s].toString(),
                                     fields[u"listId"_s].toString()));
    }
    rebuildAllMenus();
}

void LQMenuViewModel::syncMyListFromServer() {
    // The answer may come after the model has gone, hence the QPointer. A failed query leaves the
    // rows as they were.
    songLists_.queryMySongCollect([self = QPointer(this)](bool success, const QVariantList& lists) {
        if (self && success)
            self->show(Group::MySongLists, lists);
    });
}

void LQMenuViewModel::syncMyFavListFromServer() {
    songLists_.queryMyFavSongCollect([self = QPointer(this)](bool success, const QVariantList& lists) {
        if (self && success)
            self->show(Group::FavoriteSongLists, lists);
    });
}

void LQMenuViewModel::deleteCollect(const QString& identifier) {
    songLists_.deleteCollect(identifier, [self = QPointer(this), identifier](bool success) {
        if (!self)
            return;
        if (!success)
            return LQToast::show(u"歌单删除失败"_s);
        // The row goes once the service has confirmed, so a failed deletion needs nothing
        // restored.
        self->group(Group::MySongLists).deleteMenu(identifier);
        self->rebuildAllMenus();
    });
}

void LQMenuViewModel::unFavCollect(const QString& identifier) {
    songLists_.unFavoriteCollect(identifier, [self = QPointer(this), identifier](bool success) {
        if (!self || !success)
            return;
        self->group(Group::FavoriteSongLists).deleteMenu(identifier);
        self->rebuildAllMenus();
    });
}

void LQMenuViewModel::setExpand(Group::BusinessType type, bool expand) {
    // The two fixed groups do not fold; rebuildAllMenus would list their children in any case.
    if (!group(type).holdsSongLists())
        return;
    group(type).isExpand = expand;
    rebuildAllMenus();
}

void LQMenuViewModel::sessionUserDidChange() {
    if (LQUser::currentUser().isLogin()) {
        // Shows the headings of the song lists at once; their rows follow when the two queries are
        // answered.
        rebuildAllMenus();
        syncMyListFromServer();
        syncMyFavListFromServer();
        return;
    }
    // Both answers must be taken before the groups are cleared: the rebuild turns the index of a
    // removed list into -1, and it would then look like a folded one.
    const bool onFoldedList = currentSelectIndex_ == -1 && !selectedKey_.isEmpty();
    // Pages 1 to 3 belong to the library and can stay open, as can a page without a row, at -1
    // with no key. Index 6, in the second group, or a list hidden by folding leads to tab 1.
    const bool staysOnPage =
        !onFoldedList && currentSelectIndex_ >= -1 && currentSelectIndex_ <= 3 && currentSelectIndex_ != 0;
    group(Group::MySongLists).clear();
    group(Group::FavoriteSongLists).clear();
    rebuildAllMenus();
    if (!staysOnPage)
        LQShell::sharedInstance().exec(u"lqcommand://tab"_s, {{u"index"_s, 1}, {u"logHistory"_s, true}});
}

void LQMenuViewModel::favoriteCollectChange(const QVariantMap& userInfo) {
    const QVariant id = userInfo[u"id"_s];
    const QVariant type = userInfo[u"type"_s];
    const QString action = userInfo[u"action"_s].toString();
    // Such a message does not say what changed, so both groups are fetched again.
    if (!id.isValid() || !type.isValid() || action.isEmpty()) {
        syncMyListFromServer();
        syncMyFavListFromServer();
        return;
    }
    if (type.toString() != "collect"_L1)
        return;
    // A new favourite is fetched with the whole group instead of being built from the message.
    if (action == "favorite"_L1)
        return syncMyFavListFromServer();
    // Each action uses its part of this row: removal just the value, an update the title and
    // cover, and a new list the whole row, at the front.
    const auto list =
        songList(userInfo[u"title"_s].toString(), userInfo[u"logo"_s].toString(), id.toString());
    if (action == "unfavorite"_L1)
        group(Group::FavoriteSongLists).deleteMenu(list->value);
    else if (action == "create"_L1)
        group(Group::MySongLists).insertMenu(list);
    else if (action == "update"_L1)
        group(Group::MySongLists).updateMenu(*list);
    else
        return;
    rebuildAllMenus();
}

void LQMenuViewModel::songDownloadCountChanged(int count) {
    const auto found = std::ranges::find_if(allMenus_, [](const LQMenuItemPtr& menu) {
        // Looks at the end of the path alone, so host and parameters do not matter. Headings have
        // an empty path and cannot match.
        return menu->actionURL.path().endsWith("/local-song/index.html"_L1);
    });
    if (found == allMenus_.end())
        return;
    (*found)->badgeValue = count > 0 ? QString::number(count) : QString();
    // A count of 3 shows as "3"; at 0 the text is empty and the cell draws no badge. No row has
    // moved, so binding this one again is enough.
    emit menuChanged(int(found - allMenus_.begin()));
}
