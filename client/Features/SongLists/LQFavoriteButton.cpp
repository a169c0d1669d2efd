/*
 * Shows the favourite state by icon, texts and colour, all renewed whenever the state changes.
 */
#include "LQFavoriteButton.h"

#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

LQFavoriteButton::LQFavoriteButton(QWidget* parent) : LQIconButton(parent) {
    setFavorite(false);
}

void LQFavoriteButton::setFavorite(bool favorite) {
    favorite_ = favorite;
    setIcon(favorite ? u"favorite_normal"_s : u"un_favorite_normal"_s);
    // The text names what a click would do, not the present state.
    const QString action = favorite ? u"取消收藏"_s : u"收藏"_s;
    setToolTip(action);
    setAccessibleName(action);
    viewDidChangeStyle();
}

void LQFavoriteButton::setRestingColor(const QColor& color) {
    restingColor_ = color;
    viewDidChangeStyle();
}

void LQFavoriteButton::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    // An unset restingColor_ is invalid and leaves the choice to the style; a favourite ignores
    // it.
    const QColor color = favorite_ ? style->CA0 : restingColor_.isValid() ? restingColor_ : style->CB0;
    setTitleColor(color);
    setHoverTitleColor(color);
}
