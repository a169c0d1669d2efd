#include "SongMenu.h"

#include "Library/LocalMusic/LQLocalMusic.h"
#include "Sharing/LQSharingService.h"
#include "Shell/HostedPages.h"
#include "Shell/LQShell.h"
#include "Widgets/Href/LQCommon.h"
#include "Widgets/Menu/LQSystemMenuView.h"

using namespace Qt::StringLiterals;

namespace {

std::function<QList<SongMenu::List>()>& ownLists() {
    static std::function<QList<SongMenu::List>()> lists;
    return lists;
}

void run(const QString& command, const QVariantMap& parameters) {
    LQShell::sharedInstance().exec(command, parameters);
}

} // namespace

void SongMenu::setOwnLists(std::function<QList<List>()> lists) {
    ownLists() = std::move(lists);
}

SongMenu::SongMenu(const LQSimpleSongVM& song, QWidget* parent) : LQMenu(parent), song_(song) {}

void SongMenu::add(const QString& title, const QString& image, std::function<void()> action) {
    addAction(LQSystemMenuView::itemWithTitle(title, image, this, std::move(action)));
}

void SongMenu::addSimilarSongs(const std::function<void()>& leave) {
    if (song_.isLocal)
        return;
    add(u"漫游相似歌曲"_s, u"player_roaming"_s, [id = song_.identifier(), leave] {
        run(u"lqcommand://radio/similarSong"_s, {{u"id"_s, id}});
        if (leave)
            leave();
    });
}

void SongMenu::addDownload() {
    if (song_.isLocal)
        return;
    const bool isThere = LQLocalMusic::isLocalSongBySongId(song_.identifier());
    add(u"下载"_s, isThere ? u"download_ok_normal"_s : u"download_normal"_s, [id = song_.songId] {
        run(u"lqcommand://download/add"_s, {{u"songIds"_s, id}});
    });
}

void SongMenu::addToSongList() {
    const QList<List> lists = ownLists() && !song_.isLocal ? ownLists()() : QList<List>();
    if (lists.isEmpty())
        return;
    auto* const submenu = new LQMenu(this);
    for (const List& list : lists)
        submenu->addAction(
            LQSystemMenuView::itemWithTitle(list.title, list.image, submenu, [id = song_.songId, list] {
                run(u"lqcommand://song/addToCollect"_s,
                    {{u"songIds"_s, id}, {u"collectId"_s, list.identifier}});
            }));
    addAction(
        LQSystemMenuView::itemWithTitle(u"添加到歌单"_s, u"add_to_song_collect_normal"_s, this, {}, submenu));
}

void SongMenu::addComments(const std::function<void()>& leave) {
    if (song_.isLocal)
        return;
    QVariantMap parameters{{u"id"_s, song_.songId}};
    if (leave) // the queue's menu; everybody may read them
        parameters[u"_login"_s] = 1;
    const QUrl page = HostedPages::page(u"song"_s, parameters);
    add(u"评论"_s, u"comments_normal"_s, [page, leave] {
        if (leave)
            leave();
        LQCommon::postHrefDidClick(nullptr, page.toString(QUrl::FullyEncoded));
    });
}

void SongMenu::addShare() {
    if (!song_.isLocal)
        add(u"分享"_s, u"common-menuitem-share"_s,
            [id = song_.songId] { LQSharingService::showPickerForItem(u"song"_s, id); });
}
