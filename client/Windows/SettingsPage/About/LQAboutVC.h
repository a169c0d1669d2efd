#pragma once

#include "Statistics/LQTrackedPage.h"

#include <QWidget>

// Which version this is.
class LQAboutVC : public QWidget, public LQTrackedPage {
    Q_OBJECT
public:
    LQAboutVC();

    static void showModalWindow(); // returns when it has been closed

    QString trk_pageName() const override;
    bool trk_needsManuallyTrackAppearanceForLastPage() const override { return true; }
};
