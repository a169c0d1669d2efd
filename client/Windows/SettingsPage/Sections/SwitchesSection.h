#pragma once

#include "SettingsPage/LQSettingComponentView.h"

class LQCheckBox;

// Settings that are on or off, side by side.
class SwitchesSection : public LQSettingComponentView {
    Q_OBJECT
public:
    struct Switch {
        QString title;
        int width;
        const LQSetting<bool>& setting;
        std::function<void()> afterwards = {}; // when the user has changed it here
    };

    SwitchesSection(int height, const QList<Switch>& switches, QWidget* parent = nullptr);

    void viewDidChangeStyle() override;

protected:
    void configChanged() override;

private:
    const QList<Switch> switches_;
    QList<LQCheckBox*> boxes_;
};
