#include "LQStyleAdapter.h"

#include "LQAppearance.h"
#include "LQStyle.h"
#include "Widgets/Image/LQImageUtils.h"

#include <QPalette>
#include <QToolTip>

void LQStyleAdapter::updateStyle() {
    const auto style = LQStyle::currentStyle();
    const bool night = style->isNight;
    const auto tinted = [](const char* image, const QColor& color) {
        return LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(QString::fromLatin1(image)), color);
    };
    const auto text = [](const QFont& font, const QColor& color) {
        return QVariant::fromValue(LQTextStyle{font, color});
    };
    using Values = std::initializer_list<std::pair<const char*, QVariant>>;
    const auto record = [](const char* viewClass, const Values& values) {
        for (const auto& [property, value] : values)
            LQAppearance::of(viewClass).record(property, value);
    };

    for (const char* const input : {"LQInput", "LQTextView"}) {
        record(input, {{"borderColor", night ? style->CL2 : style->CB2},
                       {"backgroundColor", night ? style->CB4 : style->CW0},
                       {"textColor", style->CB0},
                       {"tintColor", style->CA0}});
    }
    record("LQCheckBox", {{"uncheckedImage", tinted("common-checkbox-unchecked", style->CB2)}});
    record("LQRadio", {{"uncheckedImage", tinted("common-radio-normal", night ? style->CB1 : QColor())}});
    record("LQSegmentedControl", {{"titleTextAttributes", text(style->F18, style->CB1)},
                                  {"hoverTitleTextAttributes", text(style->F18, style->CA0)},
                                  {"selectedTitleTextAttributes", text(style->FB18, style->CA0)}});
    record("LQAccessoryButton", {{"titleColor", style->CB1}});
    record("LQSearchField",
           {{"searchMaganifyingImage", tinted("common-search-inner", night ? style->CB1 : style->CB2)},
            {"placeholderColor", night ? style->CB2 : style->CB1},
            {"textColor", style->CB0},
            {"barTintColor", night ? QColor(255, 255, 255, 13) : QColor(0, 0, 0, 13)},
            {"searchClearImage", tinted("ic-clear", style->CB0)}});
    record("LQMenuItemCell", {{"highlightedBackgroundColor", style->CC4},
                              {"selectedBackgroundColor", style->CA0},
                              {"textColor", style->CB0},
                              {"selectedTextColor", style->CW0},
                              {"iconColor", style->CB1},
                              {"selectedIconColor", style->CW0}});

    QPalette toolTip = QToolTip::palette();
    toolTip.setColor(QPalette::ToolTipText, style->CB0);
    toolTip.setColor(QPalette::WindowText, style->CB0);
    QToolTip::setPalette(toolTip);
    QToolTip::setFont(style->F12);
}
