#pragma once

#include "Statistics/LQTrackedPage.h"

#include <QVariantMap>
#include <QWidget>

class LQErrorTipsLabel;
class LQForm;

// What the listener has to say to the client's maker, and how to answer.
class LQFeedbackVC : public QWidget, public LQTrackedPage {
    Q_OBJECT
public:
    LQFeedbackVC();

    static void showModalWindow(); // returns when it has been closed

    // What is wrong with the contact, a mail address or a telephone number; null: nothing.
    static QString tipsForAccount(const QString& account);

    QString trk_pageName() const override;
    bool trk_needsManuallyTrackAppearanceForLastPage() const override { return true; }

private:
    void submit();

    LQForm* form_;
    LQErrorTipsLabel* tipsLabel_;
    bool submitting_ = false;
};
