#pragma once

#include "PlayerViews/Popover/LQPopoverTableCell.h"
#include "Widgets/Popover/LQPopover.h"

class LQPopoverTableVC;

// The list of the playing song's qualities, to choose one. Lives with its
// owner; the popover only while it is open.
class LQPlayerToneQualityController : public QObject {
    Q_OBJECT
public:
    // Also closes at each change of the song.
    explicit LQPlayerToneQualityController(QObject* parent);

    void showPopoverOf(QWidget* button);
    void closePopover();

    // One row for each quality up to the best one that there is; what the song
    // lacks in between is disabled. `available`: 2 standard, 3 high, 4 lossless.
    static QList<LQPopoverTableCellVM> rowsFor(const QList<qint64>& available);
    static qint64 qualityOfRow(int row) { return row + 2; }

private:
    void reload();

    QList<LQPopoverTableCellVM> rows_;
    std::unique_ptr<LQPopover> popover_;
    LQPopoverTableVC* popoverTableVC_ = nullptr;
};
