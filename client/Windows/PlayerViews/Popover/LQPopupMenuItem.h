#pragma once

#include "Widgets/Menu/LQSystemMenuView.h"

// A menu's item that is handed to its own action, for actions that several items share.
class LQPopupMenuItem : public QWidgetAction {
    Q_OBJECT
public:
    using ClickAction = std::function<void(const LQPopupMenuItem& item)>;

    // `image` names a picture of the application; empty: none.
    LQPopupMenuItem(const QString& title, const QString& image, ClickAction clickAction, QObject* parent)
        : QWidgetAction(parent), menuTitle(title) {
        setText(LQMenu::plainTitle(title));
        setDefaultWidget(new LQSystemMenuView(title, image));
        if (clickAction)
            connect(this, &QAction::triggered, this,
                    [this, click = std::move(clickAction)] { click(*this); });
    }

    const QString menuTitle;
};
