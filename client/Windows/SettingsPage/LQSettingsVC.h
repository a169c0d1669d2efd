#pragma once

#include "Statistics/LQTrackedPage.h"
#include "Widgets/Base/LQBackgroundView.h"

class LQKeyEquivalentManager;

// The settings page. It follows every setting also while it isn't shown. The hot
// keys have to outlive it.
class LQSettingsVC : public LQBackgroundView, public LQTrackedPage {
    Q_OBJECT
public:
    explicit LQSettingsVC(LQKeyEquivalentManager& hotKeys, QWidget* parent = nullptr);

    QString trk_pageName() const override;

signals:
    void updateCheckRequested();
};
