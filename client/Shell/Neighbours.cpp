/*
 * Default behaviour for the client's features, reached through one shared set of neighbours. Most
 * defaults show a toast that the feature is unavailable and then give the caller an answer it can
 * go on with: a null widget, a false result or an empty list. A class that brings the feature
 * overrides them, as InterimPlayer does for the player. Search works already: its field leads to a
 * hosted page that the shell opens.
 */
#include "Neighbours.h"

#include "HostedPages.h"
#include "LQShell.h"
#include "View/HUD/LQToast.h"
#include "View/Search/LQSearchField.h"

using namespace Qt::StringLiterals;

namespace {

// The feature name is put before the fixed text: "登录" gives "登录暂不可用".
void tellMissing(const QString& feature) {
    LQToast::show(u"%1暂不可用"_s.arg(feature));
}

} // namespace

Neighbours& Neighbours::all() {
    static Neighbours neighbours;
    return neighbours;
}

void AccountNeighbour::checkLogin(std::function<void(bool)> completion) {
    tellMissing(u"登录"_s);
    // Runs before checkLogin() returns, and with true, so what waits for the login goes on.
    completion(true);
}

void PlayerNeighbour::playWithSongIds(const QStringList&, const QString&) {
    tellMissing(u"播放"_s);
}

// Callers have to expect null from this and the other panel makers.
QWidget* PlayerPanelsNeighbour::makeImmersivePlayer() {
    tellMissing(u"播放页"_s);
    return nullptr;
}

QWidget* PlayerPanelsNeighbour::makePlayList() {
    tellMissing(u"播放列表"_s);
    return nullptr;
}

QWidget* PlayerPanelsNeighbour::makeMiniPlayer() {
    tellMissing(u"迷你模式"_s);
    return nullptr;
}

void PlayerPanelsNeighbour::toggleDesktopLyrics() {
    tellMissing(u"桌面歌词"_s);
}

void SongCollectNeighbour::setFavoriteForSong(qint64, bool, Completion completion) {
    tellMissing(u"收藏"_s);
    // Reports that nothing was changed, so a caller doesn't show the song as a favourite.
    completion(false);
}

void SongCollectNeighbour::unfavoriteSongs(const QList<qint64>&, Completion completion) {
    tellMissing(u"收藏"_s);
    completion(false);
}

void SongCollectNeighbour::fetchFavoriteSongIds(const std::optional<QList<qint64>>&,
                                                std::function<void(const QList<qint64>&)> completion) {
    // Without a toast, unlike the changes above: the caller simply gets no favourites.
    completion({});
}

void LocalMusicNeighbour::importAndPlay(const QStringList&) {
    tellMissing(u"导入歌曲"_s);
}

// Each call makes a new field without a parent, which the caller has to place. The latest one is
// remembered for active().
QWidget* SearchNeighbour::mainSearchField() {
    auto* const field = new LQSearchField;
    field->setPlaceholderText(u"搜索音乐"_s);
    field->setAccessibleName(u"搜索音乐"_s);
    QObject::connect(field, &QLineEdit::returnPressed, field, [field] {
        // Blank input is ignored. The search goes through the shared set and not through this
        // object, so an override of searchQuery() there is used.
        if (const QString query = field->text().trimmed(); !query.isEmpty())
            Neighbours::all().search->searchQuery(query, {});
    });
    m_field = field;
    return field;
}

void SearchNeighbour::active() {
    if (m_field)
        m_field->setFocus(Qt::ShortcutFocusReason);
}

void SearchNeighbour::searchQuery(const QString& query, const QVariantMap& params) {
    QVariantMap parameters{{u"query"_s, query}};
    // Of the extra parameters only "tab" reaches the page; others are dropped.
    if (params.contains(u"tab"_s))
        parameters[u"tab"_s] = params[u"tab"_s];
    // The encoded form is plain ASCII, with Chinese text percent-encoded, so the Latin-1
    // conversion loses nothing.
    LQShell::sharedInstance().exec(
        QString::fromLatin1(HostedPages::page(u"search"_s, parameters).toEncoded()));
}

void SharingNeighbour::showPicker(const QString&, const QString&) {
    tellMissing(u"分享"_s);
}

QWidget* SettingsNeighbour::settingsPage() {
    tellMissing(u"设置"_s);
    return nullptr;
}

void SettingsNeighbour::showAbout() {
    tellMissing(u"关于"_s);
}

void SettingsNeighbour::showFeedback() {
    tellMissing(u"意见反馈"_s);
}

void MainWindowNeighbour::checkForUpdate() {
    tellMissing(u"检查更新"_s);
}

void MainWindowNeighbour::enterOrExitMiniMode() {
    tellMissing(u"迷你模式"_s);
}

void MainWindowNeighbour::showOrHiddenPlayList() {
    tellMissing(u"播放列表"_s);
}

void MainWindowNeighbour::showOrHiddenImmersivePlayer() {
    tellMissing(u"播放页"_s);
}
