/*
 * Shows the button classes in their states on the gallery's "buttons" page. The templates build
 * the same set for whichever class they are given, so that rows can be compared. States are
 * applied through helpers that return the widget they got, which lets them nest inside a list.
 */
#include "GalleryPage.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Window/LQWindowControlView.h"

namespace {

// Normal, hovered, pressed, disabled, in this order. It takes four buttons, since a widget can
// stand in one place only.
template <class Button>
QList<QWidget*> states(const QString& title) {
    auto* const pressed = new Button(title);
    pressed->setDown(true);
    return {new Button(title), hovered(new Button(title)), pressed, disabled(new Button(title))};
}

LQButton* withIcon(const QString& title) {
    auto* const button = new LQTertiaryButton(title);
    button->setImage(LQImageUtils::imageNamed("ic-refresh"));
    return button;
}

template <class Button>
QList<QWidget*> icons() {
    QList<QWidget*> buttons;
    for (const char* name : {"ic-trash", "ic-refresh", "ic-clear", "common-close-dark"})
        buttons << sized(32, 32, new Button(QString(name)));
    // The trash icon comes a second time, disabled, to compare with the first.
    buttons << sized(32, 32, disabled(new Button(QString("ic-trash"))));
    return buttons;
}

// Both buttons carry the same two pictures, so only the state makes the difference.
LQIconButton* playing(bool on) {
    auto* const button = new LQToolbarButton(QString("play-play"));
    button->setAlternateImage(LQImageUtils::imageNamed("play-pause"));
    button->setOn(on);
    return sized(32, 32, button);
}

const GalleryPage buttons("buttons", [](GalleryRows& rows) {
    rows.add("Primary", states<LQPrimaryButton>("立即播放"));
    rows.add("Secondary", states<LQSecondaryButton>("取消 Cancel"));
    rows.add("Tertiary", states<LQTertiaryButton>("更多"));
    // Only one widget of a page can have the keyboard, so the second button shows something else:
    // a title cut at 90 pixels.
    rows.add("With the keyboard", {focused(new LQPrimaryButton("播放全部")),
                                   sized(90, 32, new LQSecondaryButton("A title too long to fit"))});
    rows.add("With an icon", {withIcon("换一批"), disabled(withIcon("重新载入 Reload"))});
    rows.add("Dialog size",
             {sized(168, 48, new LQSecondaryButton("取消")), sized(168, 48, new LQPrimaryButton("确定"))});
    rows.add("Toolbar icons", icons<LQToolbarButton>());
    rows.add("Accessory icons", icons<LQAccessoryButton>());
    rows.add("Off and on", {playing(false), playing(true)});
    rows.add("Window buttons",
             {sized(64, 16, new LQWindowControlView), hovered(sized(64, 16, new LQWindowControlView))});
});

} // namespace
