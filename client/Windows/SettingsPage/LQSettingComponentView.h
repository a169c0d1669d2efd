#pragma once

#include "Settings/LQGlobalConfiguration.h"
#include "Widgets/Label/LQLabel.h"

// A section of the settings page: a title, and below it the place for controls.
//
// A section puts its controls into contentView(), reads its settings into them in
// configChanged(), which it calls once itself, and names those settings with
// observe(). Its controls write the settings. The page stacks the sections; none
// places itself. Texts of check boxes and radios are set in viewDidChangeStyle().
class LQSettingComponentView : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    static constexpr int width = 768;
    // Controls may reach below the section, into the gap before the next one.
    static constexpr int overhang = 8;

    // `height` is what the section takes on the page, its title's 48 included.
    explicit LQSettingComponentView(int height, QWidget* parent = nullptr);

    void setTitle(const QString& text);
    int sectionHeight() const { return height() - overhang; }

protected:
    // 688 wide, below the title.
    QWidget* contentView() const { return contentView_; }

    // configChanged() after every change of the setting, whoever made it, also
    // while the page isn't shown.
    template <class T>
    void observe(const LQSetting<T>& setting) {
        setting.observe(this, [this](const T&) { configChanged(); });
    }
    // Brings the controls in line with the settings, without writing any.
    virtual void configChanged() {}

    // Texts for check boxes and radios in the current style's colours; a subtitle follows fainter.
    static LQAttributedString makeButtonTitle(const QString& title, const QString& subtitle = {});

private:
    LQLabel* titleLabel_;
    QWidget* contentView_;
};
