#pragma once

#include "Widgets/Base/LQView.h"
#include "Widgets/Section/LQTableView.h"

// A short list in a popover, to choose from. The owner fills it and hears of clicks.
class LQPopoverTableVC : public LQView {
    Q_OBJECT
public:
    explicit LQPopoverTableVC(const QSize& preferredSize);

    LQTableView* tableView() const { return tableView_; }
    QSize sizeHint() const override { return preferredSize_; }

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override; // with the rows as they are now

private:
    const QSize preferredSize_;
    LQTableView* tableView_;
};
