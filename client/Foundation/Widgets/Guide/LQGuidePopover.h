#pragma once

#include "Widgets/Popover/LQPopover.h"

class LQLabel;

// A hint that points at a control once: only in the version of the application
// that it was written for, and never again after the user has closed it: with
// any press, which still does what it was meant to.
class LQGuidePopover : public LQPopover {
    Q_OBJECT
public:
    LQGuidePopover(const QString& version, const QString& key);

    void setTips(const QString& text);
    bool needsShow() const;

    // Does nothing unless needsShow().
    void showRelativeToRect(const QRect& rect, QWidget* view, Qt::Edge preferredEdge) override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    void markShown() const;

    QString targetVersion_;
    QString guideKey_; // <key>@<version>, as recorded
    LQLabel* tips_;
};
