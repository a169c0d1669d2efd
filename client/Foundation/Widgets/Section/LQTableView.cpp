/*
 * Shows a long list through widgets for only the rows in sight, taking counts, heights and cells
 * from the owner's functions. layout() numbers headers, items and footers as one flat sequence,
 * measure() gives each of these rows its position, and loadVisibleRows() turns the scrolled range
 * into views by way of load(), place() and release(). Cells that leave go to a pool by identifier,
 * from which dequeueReusableCellWithIdentifier() serves the next rows. After a change of data the
 * layout has to be forgotten before measuring, and old rows released before new ones load, as
 * reloadData() does.
 */
#include "LQTableView.h"
#include "TableAccessible.h"
#include "Widgets/Scroll/LQScroller.h"

#include <QHoverEvent>
#include <QScrollBar>
#include <algorithm>

namespace {
constexpr double defaultRowHeight = 44;
}

LQTableView::LQTableView(QWidget* parent) : QAbstractScrollArea(parent), scroller_(new LQScroller(this)) {
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::TabFocus);
    viewport()->setAutoFillBackground(false);
    viewport()->setAttribute(Qt::WA_Hover);
    installTableAccessible();
    slide_.setDuration(200);
    slide_.setEasingCurve(QEasingCurve::OutCubic);
    // While a section slides in, each step of the animation places the loaded rows again; place()
    // reads the current offset.
    connect(&slide_, &QVariantAnimation::valueChanged, this, [this] {
        for (const LoadedRow& row : rows_)
            place(row);
    });
    connect(&slide_, &QVariantAnimation::finished, this, [this] { slidingSections_.clear(); });
}

LQTableView::~LQTableView() = default;

void LQTableView::setDataSource(const QObject* owner, LQTableViewDataSource functions) {
    dataSource_.set(owner, std::move(functions));
    viewport()->setAcceptDrops(bool(dataSource_->acceptDrop));
    // A hidden table asks nothing now; with loaded_ false, showEvent() does the full reload.
    layoutKnown_ = loaded_ = false;
    if (isVisible())
        reloadData();
}

void LQTableView::setDelegate(const QObject* owner, LQTableViewDelegate functions) {
    delegate_.set(owner, std::move(functions));
    layoutKnown_ = loaded_ = false;
    if (isVisible())
        reloadData();
}

void LQTableView::setBackgroundColor(const QColor& color) {
    QPalette colors = viewport()->palette();
    colors.setColor(viewport()->backgroundRole(), color);
    viewport()->setPalette(colors);
    viewport()->setAutoFillBackground(color.isValid() && color.alpha() > 0);
}

void LQTableView::setShowsVerticalScrollIndicator(bool shows) {
    scroller_->setShowsVerticalScroller(shows);
}

bool LQTableView::showsVerticalScrollIndicator() const {
    return scroller_->showsVerticalScroller();
}

QSize LQTableView::sizeHint() const {
    return {240, 320};
}

// The data

int LQTableView::numberOfSections() const {
    // A negative answer counts as none, since layout() reserves room by this number.
    return std::max(0, dataSource_.ask(1, &LQTableViewDataSource::numberOfSections));
}

int LQTableView::numberOfRowsInSection(int section) const {
    return std::max(0, dataSource_.ask(0, &LQTableViewDataSource::numberOfRowsInSection, section));
}

const SectionLayout& LQTableView::layout() const {
    if (layoutKnown_)
        return flatLayout_;
    // An edge needs both functions and a height above 0. measure() relies on this when it calls
    // the height functions of headers and footers unchecked.
    const auto hasEdge = [](const auto& view, const auto& height, int section) {
        return view && height && height(section) > 0;
    };
    const int count = numberOfSections();
    std::vector<SectionLayout::Section> sections;
    sections.reserve(size_t(count));
    for (int i = 0; i < count; ++i)
        sections.push_back(
            {.items = numberOfRowsInSection(i),
             .header = hasEdge(delegate_->viewForHeaderInSection, delegate_->heightForHeaderInSection, i),
             .footer = hasEdge(delegate_->viewForFooterInSection, delegate_->heightForFooterInSection, i)});
    flatLayout_ = SectionLayout(std::move(sections));
    layoutKnown_ = true;
    return flatLayout_;
}

void LQTableView::measure() {
    // Heights are appended in the order of the flat rows, so an index into positions_ is a flat
    // row. A section with a header and two items, followed by one with a single item, gives rows 0
    // to 3, the last being that single item.
    positions_.clear();
    positions_.reserve(layout().rowCount());
    for (int section = 0; section < layout().sectionCount(); ++section) {
        const auto items = layout().itemsInSection(section);
        if (layout().rowForIndexPath({section, LQHeaderRow}))
            positions_.append(delegate_->heightForHeaderInSection(section));
        for (int row = 0; row < items.end - items.first; ++row)
            positions_.append(delegate_->heightForRowAtIndexPath
                                  ? delegate_->heightForRowAtIndexPath({section, row})
                                  : defaultRowHeight);
        if (layout().rowForIndexPath({section, LQFooterRow}))
            positions_.append(delegate_->heightForFooterInSection(section));
    }
}

void LQTableView::reloadData() {
    // Has to be read while the old rows still stand; useAgain() gets it once the new ones are
    // loaded.
    const int used = rowInUse();
    layoutKnown_ = false;
    loaded_ = true;
    // stop() does not emit finished, so the sliding sections are cleared by hand.
    slide_.stop();
    slidingSections_.clear();
    measure();
    // Must come before the scroll range: a new range can move the scroll bar and so run
    // loadVisibleRows(), which would keep old rows that have the same numbers.
    releaseAll();
    updateScrollRange();
    loadVisibleRows();
    useAgain(used);
}

void LQTableView::reloadSections(const QSet<int>& sections) {
    slidingSections_ = sections;
    slide_.stop();
    // The new cells start one viewport width to the right and move to 0.
    slide_.setStartValue(viewport()->width());
    slide_.setEndValue(0);
    slide_.start();
    for (const int section : sections) {
        const auto items = layout().itemsInSection(section);
        for (LoadedRow& row : rows_) {
            if (!items.contains(row.row))
                continue;
            // Released first, so that its cell can serve the same row again at once. Positions are
            // not measured anew, so the old heights stay.
            release(row);
            row = load(row.row);
        }
    }
    hideFreeCells();
}

void LQTableView::reloadIndexPath(const LQIndexPath& path) {
    const auto row = rowForIndexPath(path);
    const auto found =
        std::find_if(rows_.begin(), rows_.end(), [&](const LoadedRow& r) { return r.row == row; });
    // A row out of sight needs nothing, as its cell is filled when it scrolls in.
    if (!row || found == rows_.end())
        return;
    const int used = rowInUse();
    release(*found);
    *found = load(*row);
    hideFreeCells();
    if (used == *row)
        useAgain(used);
}

// The rows in sight

void LQTableView::updateScrollRange() {
    verticalScrollBar()->setPageStep(viewport()->height());
    // Twenty rows of 44 in a viewport of 320 give a range of 0 to 560; a list shorter than the
    // viewport gives 0 to 0.
    verticalScrollBar()->setRange(0, std::max(0, positions_.total() - viewport()->height()));
}

void LQTableView::loadVisibleRows() {
    if (!isVisible())
        return;
    const int top = verticalScrollBar()->value();
    const auto range = positions_.rowsBetween(top, top + viewport()->height());

    // Rows leave before others come, so that their cells can be used again.
    kept_.clear();
    for (LoadedRow& row : rows_) {
        if (range.contains(row.row))
            kept_.push_back(row);
        else
            release(row);
    }
    rows_.clear();
    // Both kept_ and the range ascend, so one pass merges them. Scrolled from 0 to 100 with rows
    // of 44 and a viewport of 320, rows 2 to 7 are kept, 0 and 1 give up their cells, and 8 and 9
    // are loaded.
    auto next = kept_.cbegin();
    for (int row = range.first; row < range.end; ++row)
        rows_.push_back(next != kept_.cend() && next->row == row ? *next++ : load(row));
    hideFreeCells();
}

LQTableView::LoadedRow LQTableView::load(int row) {
    LoadedRow made{row, nullptr, nullptr};
    // The row must exist in the layout, since the result is used unchecked.
    const LQIndexPath path = *indexPathForRow(row);
    if (path.row == LQHeaderRow) {
        made.view = delegate_.ask(nullptr, &LQTableViewDelegate::viewForHeaderInSection, path.section);
    } else if (path.row == LQFooterRow) {
        made.view = delegate_.ask(nullptr, &LQTableViewDelegate::viewForFooterInSection, path.section);
    } else {
        // Tells dequeueReusableCellWithIdentifier(), called from within the owner's function,
        // which row the cell is for, so that it comes back rightly selected.
        loadingRow_ = row;
        made.cell = dataSource_.ask(nullptr, &LQTableViewDataSource::cellForRowAtIndexPath, path);
        loadingRow_ = -1;
        made.view = made.cell;
    }
    if (made.view) {
        // setParent() hides a widget, hence only where needed and with show() after it.
        if (made.view->parentWidget() != viewport())
            made.view->setParent(viewport());
        place(made);
        made.view->show();
    }
    return made;
}

void LQTableView::place(const LoadedRow& row) const {
    if (!row.view)
        return;
    // Headers and footers have no cell and stay in place while their section's items slide.
    const bool slides = row.cell && !slidingSections_.isEmpty() &&
                        slidingSections_.contains(indexPathForRow(row.row)->section);
    row.view->setGeometry(slides ? slide_.currentValue().toInt() : 0,
                          positions_.top(row.row) - verticalScrollBar()->value(), viewport()->width(),
                          positions_.height(row.row));
}

void LQTableView::release(LoadedRow& row) {
    // The view is tested first: it is a QPointer and turns null when the widget is gone, while
    // cell is a plain pointer. A pooled cell stays visible here, as it may be reused at once;
    // hideFreeCells() hides those left over.
    if (row.view && row.cell && cellMakers_.contains(row.cell->reuseIdentifier())) {
        freeCells_[row.cell->reuseIdentifier()].push_back(row.cell);
    } else if (row.view) {
        // Later, since this may be the answer to a click on one of its buttons.
        row.view->hide();
        row.view->deleteLater();
    }
    row.view = row.cell = nullptr;
}

void LQTableView::releaseAll() {
    for (LoadedRow& row : rows_)
        release(row);
    rows_.clear();
}

void LQTableView::hideFreeCells() {
    for (const auto& cells : std::as_const(freeCells_))
        for (LQTableViewCell* cell : cells)
            cell->hide();
}

LQTableViewCell* LQTableView::dequeueReusableCellWithIdentifier(const QString& identifier) {
    const CellMaker maker = cellMakers_.value(identifier);
    if (!maker)
        return nullptr;
    auto& free = freeCells_[identifier];
    LQTableViewCell* cell = nullptr;
    if (free.empty()) {
        cell = maker(viewport());
        // release() finds the pool by this identifier; without it the cell would be deleted
        // instead of reused.
        cell->setReuseIdentifier(identifier);
    } else {
        cell = free.back();
        free.pop_back();
    }
    // A pooled cell still carries the marks of its former row. Outside a load loadingRow_ is -1,
    // which is no row.
    cell->setHighlighted(false);
    cell->setSelected(selectedRows_.contains(loadingRow_));
    return cell;
}

LQTableViewCell* LQTableView::cellForRow(int row) const {
    // Loaded rows are consecutive, so a subtraction finds the place: with row 5 in front, row 7 is
    // at index 2.
    const int index = rows_.empty() ? -1 : row - rows_.front().row;
    return index >= 0 && index < int(rows_.size()) ? rows_[size_t(index)].cell : nullptr;
}

LQTableViewCell* LQTableView::cellForIndexPath(const LQIndexPath& path) const {
    return cellForRow(rowForIndexPath(path).value_or(-1));
}

std::optional<LQIndexPath> LQTableView::indexPathForCell(const LQTableViewCell* cell) const {
    for (const LoadedRow& row : rows_)
        if (cell && row.cell == cell)
            return indexPathForRow(row.row);
    return {};
}

// Scrolling

void LQTableView::scrollContentsBy(int, int dy) {
    // Moves the row widgets along with the pixels, so rows that stay need no new placing.
    viewport()->scroll(0, dy);
    loadVisibleRows();
    if (pointer_)
        highlightUnder(*pointer_);
}

void LQTableView::showEvent(QShowEvent* event) {
    QAbstractScrollArea::showEvent(event);
    if (loaded_)
        loadVisibleRows();
    else if (dataSource_->numberOfRowsInSection)
        reloadData();
}

void LQTableView::resizeEvent(QResizeEvent* event) {
    QAbstractScrollArea::resizeEvent(event);
    // The new range may already have scrolled. Rows that were kept still have the old width, so
    // all are placed again below.
    updateScrollRange();
    loadVisibleRows();
    for (const LoadedRow& row : rows_)
        place(row);
}

void LQTableView::scrollToRowAtIndexPath(const LQIndexPath& path, LQTableViewScrollPosition position,
                                         bool animated) {
    const auto row = rowForIndexPath(path);
    // The layout can be newer than the measured positions, so the row is checked against these
    // too.
    if (!row || *row >= positions_.count())
        return;
    // For a row of 44 in a viewport of 320 spare is 276, so Middle leaves 138 above it.
    const int spare = viewport()->height() - positions_.height(*row);
    const int above = position == LQTableViewScrollPosition::Top      ? 0
                      : position == LQTableViewScrollPosition::Middle ? spare / 2
                                                                      : spare;
    scroller_->scrollTo(std::max(0, positions_.top(*row) - above), animated);
}

void LQTableView::scrollRowToVisible(int row) {
    if (row < 0 || row >= positions_.count())
        return;
    // The scroll value at which the row's lower edge meets the viewport's. With rows of 44 and a
    // viewport of 320, row 7 ends at 352, which gives 32. A row taller than the viewport is shown
    // from its top instead.
    const int bottom = positions_.top(row + 1) - viewport()->height();
    const int value = verticalScrollBar()->value();
    if (positions_.top(row) < value || positions_.height(row) > viewport()->height())
        scroller_->scrollTo(positions_.top(row), false);
    else if (bottom > value)
        scroller_->scrollTo(bottom, false);
}

std::optional<int> LQTableView::rowAt(const QPoint& point) const {
    return viewport()->rect().contains(point) ? positions_.rowAt(point.y() + verticalScrollBar()->value())
                                              : std::nullopt;
}

std::optional<int> LQTableView::nextItem(int from, int step) const {
    // Starts beside from, so -1 with step 1 begins at row 0. Rows whose path has a negative row
    // number are passed over, and a step of 0 would never end.
    for (int row = from + step; row >= 0 && row < rowCount(); row += step)
        if (indexPathForRow(row)->row >= 0)
            return row;
    return {};
}
