#pragma once

#include "SettingsPage/LQSettingComponentView.h"

// The version, and the ways to the client's maker.
class LQSettingAboutPeloraView : public LQSettingComponentView {
    Q_OBJECT
public:
    explicit LQSettingAboutPeloraView(QWidget* parent = nullptr);

signals:
    void updateCheckRequested();
};
