#pragma once

#include "LQButton.h"

// A picture without a title, in the button's title colour for the present
// state. Takes an icon of the application by name (resources/icons). Give it an
// accessible name and, as a rule, a tool tip.
class LQIconButton : public LQButton {
    Q_OBJECT
public:
    enum IconType { Trash = 0, Refresh = 1, Clear = 2 };

    explicit LQIconButton(QWidget* parent = nullptr);
    explicit LQIconButton(const QString& icon, QWidget* parent = nullptr);

    void setIcon(const QString& name);
    // Of the icons set from now on, in points; their own unless set.
    void setIconHeight(int height) { iconHeight_ = height; }
    void setIconType(IconType type);
    void setHoverIcon(const QString& name);

protected:
    QImage currentImage() const override;
    void paintEvent(QPaintEvent* event) override;

private:
    int iconHeight_ = 0;
};

// In the style's text colour: bars, dialogs.
class LQToolbarButton : public LQIconButton {
    Q_OBJECT
public:
    using LQIconButton::LQIconButton;
    // In place of the style's text colour.
    void setRestingColor(const QColor& color);
    void viewDidChangeStyle() override;

private:
    QColor restingColor_;
};

// In the second text colour, which the style adapter records for it: headers, rows.
class LQAccessoryButton : public LQIconButton {
    Q_OBJECT
public:
    using LQIconButton::LQIconButton;
};
