#pragma once

#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Image/LQImageUtils.h"

// A grey button with an icon of the application before its title.
class LQSettingButton : public LQSecondaryButton {
    Q_OBJECT
public:
    LQSettingButton(const QString& title, const QString& icon, QWidget* parent)
        : LQSecondaryButton(title, parent) {
        setImage(LQImageUtils::imageNamed(icon));
        setImageHugTitleSpacing(4);
        setCornerRadius(2);
    }

protected:
    QImage currentImage() const override {
        return LQImageUtils::imageWithTintColor(LQSecondaryButton::currentImage(), currentTitleColor());
    }
};
