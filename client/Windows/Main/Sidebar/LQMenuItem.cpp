/*
 * Holds the sidebar's rows as plain data: groups own their children through shared pointers, and
 * each child points back to its group. Song lists are found again by their value, while uniqueKey
 * names a row across rebuilds of the list.
 */
#include "LQMenuItem.h"

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

QString titleOf(LQGroupMenuItem::BusinessType type) {
    static const std::array titles{u"音乐库"_s, u"我的音乐"_s, u"我的歌单"_s, u"收藏的歌单"_s};
    // The type is the index, so the titles must stay in the order of the enum.
    return titles[size_t(type)];
}

auto withValue(const QString& value) {
    // An empty value matches nothing; otherwise it would hit the first fixed entry, whose value is
    // empty too.
    return [value](const LQMenuItemPtr& menu) { return !value.isEmpty() && menu->value == value; };
}

} // namespace

LQMenuItem::LQMenuItem(Type type, QString title, QString image, QUrl action)
    : type(type), title(std::move(title)), normalImage(std::move(image)), actionURL(std::move(action)) {}

QString LQMenuItem::uniqueKey() const {
    return type == Group ? u"MenuGroup-"_s + title : actionURL.toString(QUrl::FullyEncoded);
}

LQGroupMenuItem::LQGroupMenuItem(BusinessType type)
    : LQMenuItem(Group, titleOf(type), {}, {}), businessType(type) {}

void LQGroupMenuItem::addMenu(LQMenuItemPtr menu) {
    menu->groupMenu = this;
    subMenus_.push_back(std::move(menu));
}

void LQGroupMenuItem::insertMenu(LQMenuItemPtr menu) {
    menu->groupMenu = this;
    subMenus_.insert(subMenus_.begin(), std::move(menu));
}

void LQGroupMenuItem::updateMenu(const LQMenuItem& menu) {
    // The address stays as it is, and with it the row's uniqueKey, so a renamed list remains
    // selected.
    const auto found = std::ranges::find_if(subMenus_, withValue(menu.value));
    if (found == subMenus_.end())
        return;
    (*found)->title = menu.title;
    (*found)->normalImage = menu.normalImage;
}

void LQGroupMenuItem::deleteMenu(const QString& identifier) {
    const auto found = std::ranges::find_if(subMenus_, withValue(identifier));
    if (found != subMenus_.end())
        subMenus_.erase(found);
}
