#pragma once

#include "LQMenuItem.h"

#include <QObject>
#include <QVariantMap>

class LQSongCollectService;

// The sidebar's rows: the fixed pages and, for a signed-in user, the user's own
// and favourite song lists. Knows which row is selected. Main thread only.
class LQMenuViewModel : public QObject {
    Q_OBJECT
public:
    explicit LQMenuViewModel(LQSongCollectService& songLists, QObject* parent = nullptr);

    const std::vector<LQMenuItemPtr>& allMenus() const { return allMenus_; }
    const std::shared_ptr<LQGroupMenuItem>& myListGroupMenu() const { return groups_[2]; }
    // -1 while the page shown is none of the sidebar's.
    int currentSelectIndex() const { return currentSelectIndex_; }

    // The row that leads to this page, or -1.
    int canSelectMenu(const QUrl& url) const;
    // Selects the row and asks for its page; nothing when it is selected already.
    // -1 takes the selection away.
    void selectMenu(int index, bool logHistory);

    void syncMyListFromServer();
    void syncMyFavListFromServer();
    void deleteCollect(const QString& identifier);
    void unFavCollect(const QString& identifier);
    void setExpand(LQGroupMenuItem::BusinessType type, bool expand);

    static QUrl urlForPageIdentifier(const QString& identifier, bool needsLogin = false);
    static QUrl songCollectURL(const QString& identifier);
    // Without an identifier: a new list.
    static QUrl songCollectEditURL(const QString& identifier = {});

signals:
    void menusChanged();         // other rows, or another order
    void menuChanged(int index); // the row looks different
    void pageRequested(const QUrl& url, bool logHistory);

private:
    void sessionUserDidChange();
    void favoriteCollectChange(const QVariantMap& userInfo);
    void songDownloadCountChanged(int count);
    LQGroupMenuItem& group(LQGroupMenuItem::BusinessType type) const { return *groups_[size_t(type)]; }
    void rebuildAllMenus();
    void show(LQGroupMenuItem::BusinessType type, const QVariantList& lists);
    void setSelected(int index, bool selected);

    LQSongCollectService& songLists_;
    std::array<std::shared_ptr<LQGroupMenuItem>, 4> groups_;
    std::vector<LQMenuItemPtr> allMenus_;
    int currentSelectIndex_ = 0; // the first heading, which is never lit
    // The selection itself: rows come and go, and a folded one is still selected.
    QString selectedKey_;
};
