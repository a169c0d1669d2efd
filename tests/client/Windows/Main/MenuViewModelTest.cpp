/*
 * Drives the sidebar's view model through notifications and its own methods, then compares the
 * rows it offers. The song list service used here answers before its call returns, so tests read
 * the rows at once and need no event loop. Signed out there are nine rows, 0 to 8; signed in, the
 * heading of the user's own lists is row 9 and the first of them row 10, and the row numbers in
 * the tests count on this. User, shell and environment belong to the whole process, so what one
 * test leaves there meets the next.
 */
#include "Account/LQUser.h"
#include "Base/Environment/LQEnvironment.h"
#include "Downloads/LQSongDownloadManager.h"
#include "Main/Sidebar/LQMenuViewModel.h"
#include "Shell/LQShell.h"
#include "SongLists/LQSongCollectService.h"
#include "platform/NotificationCenter.h"

#include <gmock/gmock.h>

using namespace testing;
using Group = LQGroupMenuItem;

namespace {

// The song lists as the sidebar sees them; answers at once.
struct SongLists : LQSongCollectService {
    bool refuses = false;
    QStringList mine;
    QStringList favorites;

    // Ids have to be numeric, since toInt makes 0 of anything else: "7" becomes listId 7 with the
    // name "list 7".
    static QVariantList answer(const QStringList& ids) {
        QVariantList lists;
        for (const QString& id : ids)
            lists << QVariantMap{{"listId", id.toInt()}, {"collectName", "list " + id}, {"collectLogo", ""}};
        return lists;
    }
    void queryMySongCollect(Lists done) override { done(!refuses, answer(mine)); }
    void queryMyFavSongCollect(Lists done) override { done(!refuses, answer(favorites)); }
    // Only reports the outcome and leaves the lists above as they are, so a row that goes was
    // taken out by the model and not by a new query.
    void deleteCollect(const QString&, Completion done) override { done(!refuses); }
    void unFavoriteCollect(const QString&, Completion done) override { done(!refuses); }
};

void post(const QString& notification, const QVariantMap& userInfo = {}) {
    platform::NotificationCenter::defaultCenter().post(notification, nullptr, userInfo);
}

struct MenuViewModelTest : Test {
    // Has to stand before the model, which gets a reference to it: members are built in this order
    // and destroyed in reverse.
    SongLists lists;
    LQMenuViewModel model{lists};

    // Signs the shared user out again, or the next test would start with a user.
    ~MenuViewModelTest() override { LQUser::currentUser().updateWithDictionary({}); }

    // The user and the answers are set before the notification goes out, because the model asks
    // for the lists while it is being posted. On return the rows are complete.
    void signIn(const QStringList& mine, const QStringList& favorites = {}) {
        LQUser::currentUser().updateWithDictionary({{"userId", 7}});
        lists.mine = mine;
        lists.favorites = favorites;
        post(LQUserDidChangeNotification);
    }
    QStringList titles(size_t from = 0) const {
        QStringList result;
        for (size_t i = from; i < model.allMenus().size(); ++i)
            result << model.allMenus()[i]->title;
        return result;
    }
    // The rows that are lit; there must never be a second one.
    QStringList lit() const {
        // Gathers all lit rows instead of stopping at the first, so that a second one makes the
        // comparison fail.
        QStringList result;
        for (const auto& menu : model.allMenus())
            if (menu->selected)
                result << menu->title;
        return result;
    }
    void change(const QString& action, const QString& id, const QString& title = {}) {
        post(LQUserCollectDidChangeNotification,
             {{"id", id}, {"type", "collect"}, {"action", action}, {"title", title}, {"logo", ""}});
    }
};

} // namespace

TEST_F(MenuViewModelTest, SignedOutThereAreNineRows) {
    EXPECT_EQ(titles(), QStringList({"音乐库", "发现音乐", "歌单", "排行榜", "我的音乐", "本地歌曲",
                                     "最近播放", "我的收藏", "已购音乐"}));
    EXPECT_EQ(model.allMenus()[0]->type, LQMenuItem::Group);
    EXPECT_EQ(model.allMenus()[4]->type, LQMenuItem::Group);
}

// Folding hides the lists but not their heading, and the other group moves up: its heading goes
// from row 12 to row 10.
TEST_F(MenuViewModelTest, SignedInTheSongListsFollow) {
    signIn({"7", "8"}, {"9"});
    EXPECT_EQ(titles(9), QStringList({"我的歌单", "list 7", "list 8", "收藏的歌单", "list 9"}));
    model.setExpand(Group::MySongLists, false);
    EXPECT_EQ(titles(9), QStringList({"我的歌单", "收藏的歌单", "list 9"}));
    model.setExpand(Group::MySongLists, true);
    EXPECT_EQ(titles(9), QStringList({"我的歌单", "list 7", "list 8", "收藏的歌单", "list 9"}));
}

TEST_F(MenuViewModelTest, TheSelectionStaysWithItsListWhenRowsMove) {
    signIn({"7", "8"});
    // One entry for each page asked for, so its length also shows when a selection asked for none.
    QStringList shown;
    QObject::connect(&model, &LQMenuViewModel::pageRequested, &model,
                     [&](const QUrl& page) { shown << page.query(); });
    model.selectMenu(10, true);
    // The created list goes in at row 10 and pushes "list 7" to row 11; the selection has to
    // follow the list and not the number.
    change("create", "6", "new");
    EXPECT_EQ(titles(10), QStringList({"new", "list 7", "list 8", "收藏的歌单"}));
    EXPECT_EQ(lit(), QStringList("list 7"));
    EXPECT_EQ(model.currentSelectIndex(), 11);

    model.selectMenu(10, true);
    EXPECT_EQ(lit(), QStringList("new"));
    model.selectMenu(10, true); // again: nothing
    EXPECT_EQ(shown, QStringList({"id=7", "id=6"}));

    // A folded list has no row, hence -1, but the model remembers it and lights it again when the
    // group unfolds.
    model.setExpand(Group::MySongLists, false);
    EXPECT_EQ(model.currentSelectIndex(), -1);
    model.setExpand(Group::MySongLists, true);
    EXPECT_EQ(lit(), QStringList("new"));
    model.selectMenu(-1, false);
    EXPECT_EQ(lit(), QStringList());
    // The service never heard of "new" and answers 7 and 8, so row 10 is "list 7" from here on.
    // The fresh rows must not revive a selection that was given up.
    model.syncMyListFromServer();
    EXPECT_EQ(lit(), QStringList());

    model.selectMenu(10, true);
    model.setExpand(Group::MySongLists, false);
    // Has to forget the hidden selection too, or unfolding would light it.
    model.selectMenu(-1, false); // a page outside the sidebar
    model.setExpand(Group::MySongLists, true);
    EXPECT_EQ(lit(), QStringList());
    model.selectMenu(10, true);
    EXPECT_EQ(shown, QStringList({"id=7", "id=6", "id=7", "id=7"}));
}

TEST_F(MenuViewModelTest, AListLeavesOnlyWhenTheServiceAgrees) {
    signIn({"7", "8"}, {"9"});
    lists.refuses = true;
    model.deleteCollect("7");
    model.unFavCollect("9");
    // The service refused, so both rows are still there.
    EXPECT_EQ(titles(10), QStringList({"list 7", "list 8", "收藏的歌单", "list 9"}));
    lists.refuses = false;
    model.deleteCollect("7");
    model.unFavCollect("9");
    EXPECT_EQ(titles(10), QStringList({"list 8", "收藏的歌单"}));
}

TEST_F(MenuViewModelTest, ChangesOfListsReachTheirGroup) {
    signIn({"7", "8"}, {"9"});
    change("update", "8", "renamed");
    change("unfavorite", "9");
    change("unheard of", "7");
    EXPECT_EQ(titles(10), QStringList({"list 7", "renamed", "收藏的歌单"}));
    // The notification brings no title, so the name "list 3" can only come from the service's
    // answer, which has to be set first.
    lists.favorites = {"3"};
    change("favorite", "3");
    EXPECT_EQ(titles(12), QStringList({"收藏的歌单", "list 3"}));
    lists.mine = {"1"};
    // Without details nobody can tell which list changed, and the lists are read anew: "list 1"
    // takes the place of both older rows.
    post(LQUserCollectDidChangeNotification);
    EXPECT_EQ(titles(10), QStringList({"list 1", "收藏的歌单", "list 3"}));
}

TEST_F(MenuViewModelTest, SigningOutLeavesPrivatePages) {
    // Signs in, selects a row, signs out and returns the commands that the sign-out alone caused.
    // The selection is dropped first, as selecting the same row again does nothing. Folding comes
    // after selecting, since a folded list has no row to select. The log's length is taken just
    // before the notification, which leaves earlier commands out.
    const auto commandsAfterSigningOutOn = [&](int row, bool folded = false) {
        signIn({"7"});
        model.selectMenu(-1, false);
        model.selectMenu(row, false);
        model.setExpand(Group::MySongLists, !folded);
        LQUser::currentUser().updateWithDictionary({});
        LQShell::sharedInstance().setEnableRecordExecuteLog(true);
        const qsizetype before = LQShell::sharedInstance().exportExecuteLog().size();
        post(LQUserDidChangeNotification);
        EXPECT_EQ(model.allMenus().size(), 9U);
        return LQShell::sharedInstance().exportExecuteLog().mid(before);
    };
    const QStringList discover("lqcommand://tab");
    // Row 6, a list's row and a folded list are private and lead away; row 2 is open to anybody,
    // and without a selection there is nothing to leave.
    EXPECT_EQ(commandsAfterSigningOutOn(6), discover);
    EXPECT_EQ(commandsAfterSigningOutOn(10), discover);
    EXPECT_EQ(commandsAfterSigningOutOn(10, true), discover);
    EXPECT_EQ(commandsAfterSigningOutOn(2), QStringList());
    EXPECT_EQ(commandsAfterSigningOutOn(-1), QStringList());
}

TEST_F(MenuViewModelTest, APageIsFoundByItsAddress) {
    signIn({"7", "8"});
    const QString detail = "https://elsewhere.example:99/app/PeloraDesktop/H5App/playlist-detail/index.html";
    EXPECT_EQ(model.canSelectMenu(model.allMenus()[3]->actionURL), 3);
    // Host, port, fragment and the other parameters don't count; path and id do. List 8 is the
    // second list, so 10 + 1 = 11.
    EXPECT_EQ(model.canSelectMenu(QUrl(detail + "?from=a&id=8&stopLogHistory=0#top")), 11);
    EXPECT_EQ(model.canSelectMenu(QUrl(detail + "?id=99")), -1);
    EXPECT_EQ(model.canSelectMenu(QUrl(detail)), -1);
    EXPECT_EQ(model.canSelectMenu(LQMenuViewModel::urlForPageIdentifier("toplist").toString() + "0"), -1);
    EXPECT_EQ(model.canSelectMenu(QUrl()), -1);
}

TEST_F(MenuViewModelTest, RowsThatLeadNowhereCannotBeSelected) {
    // Rows 0 and 4 are groups, 9 is one past the last row while signed out, and -2 and 1000 are
    // far outside.
    for (const int row : {0, 4, 9, -2, 1000})
        model.selectMenu(row, true);
    EXPECT_EQ(lit(), QStringList());
}

TEST_F(MenuViewModelTest, DownloadsShowOnLocalSongs) {
    post(LQSongDownloadCountNotification, {{"count", 3}});
    EXPECT_EQ(model.allMenus()[5]->badgeValue, "3");
    // A count of zero clears the badge instead of showing "0".
    post(LQSongDownloadCountNotification, {{"count", 0}});
    EXPECT_EQ(model.allMenus()[5]->badgeValue, "");
}

TEST(PageAddress, APageUnderDevelopmentIsAtTheRoot) {
    LQEnvironment::environment().setEnvironmentType(LQEnvironment::Local);
    EXPECT_EQ(LQMenuViewModel::urlForPageIdentifier("toplist").path(), "/toplist/index.html");
    // The environment outlives the test and keeps the type set last.
    LQEnvironment::environment().setEnvironmentType(LQEnvironment::Production);
    EXPECT_EQ(LQMenuViewModel::urlForPageIdentifier("toplist").path(),
              "/app/PeloraDesktop/H5App/toplist/index.html");
}
