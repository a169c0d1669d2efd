#pragma once

#include "Widgets/Style/LQStyledView.h"

class LQUser;
class LQView;

// The signed-in user in short, for the popover below their picture.
class LQProfileBriefVC : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    explicit LQProfileBriefVC(const LQUser& user);

    // "VIP还有2天过期", or that there is no membership.
    static QString vipTips(const LQUser& user, double now);

    void viewDidChangeStyle() override;

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    LQView* line_;    // between user and actions
    QWidget* userId_; // for support staff: shows after the sixth click in a row
    int clicks_ = 0;
    qint64 lastClick_ = 0; // ms
};
