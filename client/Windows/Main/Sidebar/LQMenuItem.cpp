#include "LQMenuItem.h"

#include <algorithm>
#include <array>

namespace {

QString titleOf(LQGroupMenuItem::BusinessType type) {
    static const std::array titles{QStringLiteral("音乐库"), QStringLiteral("我的音乐"),
                                   QStringLiteral("我的歌单"), QStringLiteral("收藏的歌单")};
    return titles[size_t(type)];
}

auto withValue(const QString& value) {
    return [value](const LQMenuItemPtr& menu) { return !value.isEmpty() && menu->value == value; };
}

} // namespace

LQMenuItem::LQMenuItem(Type type, QString title, QString image, QUrl action)
    : type(type), title(std::move(title)), normalImage(std::move(image)), actionURL(std::move(action)) {}

QString LQMenuItem::uniqueKey() const {
    return type == Group ? QStringLiteral("MenuGroup-") + title : actionURL.toString(QUrl::FullyEncoded);
}

LQGroupMenuItem::LQGroupMenuItem(BusinessType type)
    : LQMenuItem(Group, titleOf(type), {}, {}), businessType(type) {}

void LQGroupMenuItem::addMenu(LQMenuItemPtr menu) {
    menu->groupMenu = this;
    m_subMenus.push_back(std::move(menu));
}

void LQGroupMenuItem::insertMenu(LQMenuItemPtr menu) {
    menu->groupMenu = this;
    m_subMenus.insert(m_subMenus.begin(), std::move(menu));
}

void LQGroupMenuItem::updateMenu(const LQMenuItem& menu) {
    const auto found = std::ranges::find_if(m_subMenus, withValue(menu.value));
    if (found == m_subMenus.end())
        return;
    (*found)->title = menu.title;
    (*found)->normalImage = menu.normalImage;
}

void LQGroupMenuItem::deleteMenu(const QString& identifier) {
    const auto found = std::ranges::find_if(m_subMenus, withValue(identifier));
    if (found != m_subMenus.end())
        m_subMenus.erase(found);
}
