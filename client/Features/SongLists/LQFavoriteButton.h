#pragma once

#include "Widgets/Button/LQIconButton.h"

// A heart that shows whether a song is a favourite. It changes nothing by
// itself: its owner asks the service.
class LQFavoriteButton : public LQIconButton {
    Q_OBJECT
public:
    explicit LQFavoriteButton(QWidget* parent = nullptr);

    bool isFavorite() const { return favorite_; }
    void setFavorite(bool favorite);
    // Of a song that is none, in place of the style's text colour.
    void setRestingColor(const QColor& color);

    void viewDidChangeStyle() override;

private:
    bool favorite_ = false;
    QColor restingColor_;
};
