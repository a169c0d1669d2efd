/*
 * Hosts a transparent table inside small margins. The table reloads whenever the popover is shown,
 * so rows that the owner changed while it was hidden come up to date.
 */
#include "LQPopoverTableVC.h"

#include "LQPopoverTableCell.h"

LQPopoverTableVC::LQPopoverTableVC(const QSize& preferredSize)
    : preferredSize_(preferredSize), tableView_(new LQTableView(this)) {
    tableView_->registerCell<LQPopoverTableCell>(LQPopoverTableCell::identifier);
    tableView_->setBackgroundColor(Qt::transparent);
    tableView_->setShowsVerticalScrollIndicator(false);
}

void LQPopoverTableVC::resizeEvent(QResizeEvent*) {
    tableView_->setGeometry(rect().adjusted(4, 5, -4, -5));
}

void LQPopoverTableVC::showEvent(QShowEvent*) {
    tableView_->reloadData();
}
