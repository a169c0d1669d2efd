/*
 * Builds a new popover each time it is asked for, from the qualities that the player offers for
 * its song. rows_ is the table's data, and a row's index stands for a quality by way of
 * qualityOfRow. A choice goes to the player; the mark on the playing quality comes from the
 * player's own state in reload, not from the click.
 */
#include "LQPlayerToneQualityController.h"

#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/Popover/LQPopoverTableVC.h"
#include "Rights/LQRights.h"
#include "Song/LQRemoteSong.h"
#include "Widgets/Image/LQImageUtils.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int rowHeight = 36;

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

bool isForMembers(qint64 quality) {
    // No song, or one that isn't an LQRemoteSong, makes the cast null, and the row gets no badge.
    const auto song = std::dynamic_pointer_cast<LQRemoteSong>(player().currentSong());
    return song && LQRights::originalRightToUseCopy(*song, quality, LQCopyOperationCondition::Listening) ==
                       LQCopyOperationCondition::NeedsMember;
}

} // namespace

LQPlayerToneQualityController::LQPlayerToneQualityController(QObject* parent) : QObject(parent) {
    platform::NotificationCenter::defaultCenter().addObserver(this, LQPlayItemChangedNotification,
                                                              [this](const auto&) { closePopover(); });
    connect(&player(), &LQPlayerService::playQualityChanged, this, &LQPlayerToneQualityController::reload);
}

QList<LQPopoverTableCellVM> LQPlayerToneQualityController::rowsFor(const QList<qint64>& available) {
    QList<LQPopoverTableCellVM> rows{{u"标准品质"_s}, {u"高品质"_s}, {u"无损品质"_s}};
    for (int row = 0; row < rows.size(); ++row)
        rows[row].disabled = !available.contains(qualityOfRow(row));
    // Only the end is cut, so that an index still matches its quality. {2, 4} gives three rows
    // with the middle one disabled, {2} gives one row, and an empty list gives none.
    while (!rows.isEmpty() && rows.last().disabled)
        rows.removeLast();
    return rows;
}

void LQPlayerToneQualityController::showPopoverOf(QWidget* button) {
    // An open table reads rows_ through its callbacks, so its popover is closed before the rows
    // are replaced.
    closePopover();
    rows_ = rowsFor(player().availableQualitiesForCurrentSong());
    if (rows_.isEmpty())
        return;
    for (int row = 0; row < rows_.size(); ++row)
        if (isForMembers(qualityOfRow(row))) {
            rows_[row].imageName = u"ic-vip"_s;
            rows_[row].highlightedImage = LQImageUtils::imageNamed(u"ic-vip"_s); // in white it has no crown
        }
    popover_ = std::make_unique<LQPopover>(LQPopover::Transient);
    // The height follows the rows: three of them take 3 * 36 + 12 = 120.
    popoverTableVC_ = new LQPopoverTableVC({160, int(rows_.size()) * rowHeight + 12});
    popover_->setContentView(popoverTableVC_);
    LQTableView* const table = popoverTableVC_->tableView();
    table->setDataSource(this, {.numberOfRowsInSection = [this](int) { return int(rows_.size()); },
                                .cellForRowAtIndexPath =
                                    [this, table](const LQIndexPath& path) {
                                        LQTableViewCell* const cell =
                                            table->dequeueReusableCellWithIdentifier(
                                                LQPopoverTableCell::identifier);
                                        static_cast<LQPopoverTableCell*>(cell)->bindData(rows_[path.row]);
                                        return cell;
                                    }});
    // Refusing disabled rows here keeps didSelectRowAtIndexPath from asking the player for a
    // quality that the song lacks.
    table->setDelegate(this, {.heightForRowAtIndexPath = [](const auto&) { return rowHeight; },
                              .shouldSelectRowAtIndexPath =
                                  [this](const LQIndexPath& path) { return !rows_[path.row].disabled; },
                              .didSelectRowAtIndexPath =
                                  [this](const LQIndexPath& path) {
                                      player().changePlayQuality(qualityOfRow(path.row));
                                      closePopover();
                                  }});
    // Marks the playing quality before the popover appears.
    reload();
    popover_->showRelativeToRect(button->rect(), button, Qt::TopEdge);
}

void LQPlayerToneQualityController::reload() {
    // popoverTableVC_ keeps its old address after a close, so popover_ alone tells whether the
    // table may be touched.
    if (!popover_)
        return;
    LQTableView* const table = popoverTableVC_->tableView();
    table->reloadData();
    for (int row = 0; row < rows_.size(); ++row) {
        const bool plays = qualityOfRow(row) == player().playQuality();
        plays ? table->selectRowAtIndexPath({0, row}) : table->deselectRowAtIndexPath({0, row});
    }
}

void LQPlayerToneQualityController::closePopover() {
    // release() empties popover_ before close() runs, so a call that comes back here meanwhile
    // finds nothing to close a second time.
    if (auto* const popover = popover_.release()) {
        popover->close();
        popover->deleteLater(); // it may be the one that asked
    }
}
