#pragma once

#include <QString>
#include <QUrl>

#include <memory>
#include <vector>

class LQGroupMenuItem;

// One row of the sidebar: a page to open, or the heading of a group of them.
class LQMenuItem {
public:
    enum Type { Group = 0, Entry = 1 };

    LQMenuItem(Type type, QString title, QString image, QUrl action);
    virtual ~LQMenuItem() = default;

    const Type type;
    QString title;
    // A picture of the application, or a cover's address ("http...").
    QString normalImage;
    QUrl actionURL; // empty for headings
    QString value;  // the song list's identifier; empty for the fixed entries
    QString badgeValue;
    bool selected = false;
    const LQGroupMenuItem* groupMenu = nullptr; // the group that holds it

    // The same as long as the row leads to the same place.
    QString uniqueKey() const;
};

using LQMenuItemPtr = std::shared_ptr<LQMenuItem>;

class LQGroupMenuItem : public LQMenuItem {
public:
    enum BusinessType { MusicLibrary = 0, MyMusic = 1, MySongLists = 2, FavoriteSongLists = 3 };

    explicit LQGroupMenuItem(BusinessType type);

    const BusinessType businessType;
    bool isExpand = true;

    const std::vector<LQMenuItemPtr>& subMenus() const { return subMenus_; }
    bool holdsSongLists() const { return businessType >= MySongLists; }

    void addMenu(LQMenuItemPtr menu);           // at the end
    void insertMenu(LQMenuItemPtr menu);        // at the front
    void updateMenu(const LQMenuItem& menu);    // title and image of the child with the same value
    void deleteMenu(const QString& identifier); // the child with this value
    void clear() { subMenus_.clear(); }

private:
    std::vector<LQMenuItemPtr> subMenus_;
};
