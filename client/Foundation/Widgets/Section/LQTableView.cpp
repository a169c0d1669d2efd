#include "LQTableView.h"
#include "TableAccessible.h"
#include "Widgets/Scroll/LQScroller.h"

#include <QHoverEvent>
#include <QScrollBar>
#include <algorithm>

namespace {
constexpr double defaultRowHeight = 44;
}

LQTableView::LQTableView(QWidget* parent) : QAbstractScrollArea(parent), scroller(new LQScroller(this)) {
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::TabFocus);
    viewport()->setAutoFillBackground(false);
    viewport()->setAttribute(Qt::WA_Hover);
    installTableAccessible();
    slide.setDuration(200);
    slide.setEasingCurve(QEasingCurve::OutCubic);
    connect(&slide, &QVariantAnimation::valueChanged, this, [this] {
        for (const LoadedRow& row : rows)
            place(row);
    });
    connect(&slide, &QVariantAnimation::finished, this, [this] { slidingSections.clear(); });
}

LQTableView::~LQTableView() = default;

void LQTableView::setDataSource(const QObject* owner, LQTableViewDataSource functions) {
    dataSource.set(owner, std::move(functions));
    viewport()->setAcceptDrops(bool(dataSource->acceptDrop));
    layoutKnown = loaded = false;
    if (isVisible())
        reloadData();
}

void LQTableView::setDelegate(const QObject* owner, LQTableViewDelegate functions) {
    delegate.set(owner, std::move(functions));
    layoutKnown = loaded = false;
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
    scroller->setShowsVerticalScroller(shows);
}

bool LQTableView::showsVerticalScrollIndicator() const {
    return scroller->showsVerticalScroller();
}

QSize LQTableView::sizeHint() const {
    return {240, 320};
}

// The data

int LQTableView::numberOfSections() const {
    return std::max(0, dataSource.ask(1, &LQTableViewDataSource::numberOfSections));
}

int LQTableView::numberOfRowsInSection(int section) const {
    return std::max(0, dataSource.ask(0, &LQTableViewDataSource::numberOfRowsInSection, section));
}

const SectionLayout& LQTableView::layout() const {
    if (layoutKnown)
        return flatLayout;
    const auto hasEdge = [](const auto& view, const auto& height, int section) {
        return view && height && height(section) > 0;
    };
    const int count = numberOfSections();
    std::vector<SectionLayout::Section> sections;
    sections.reserve(size_t(count));
    for (int i = 0; i < count; ++i)
        sections.push_back(
            {.items = numberOfRowsInSection(i),
             .header = hasEdge(delegate->viewForHeaderInSection, delegate->heightForHeaderInSection, i),
             .footer = hasEdge(delegate->viewForFooterInSection, delegate->heightForFooterInSection, i)});
    flatLayout = SectionLayout(std::move(sections));
    layoutKnown = true;
    return flatLayout;
}

void LQTableView::measure() {
    positions.clear();
    positions.reserve(layout().rowCount());
    for (int section = 0; section < layout().sectionCount(); ++section) {
        const auto items = layout().itemsInSection(section);
        if (layout().rowForIndexPath({section, LQHeaderRow}))
            positions.append(delegate->heightForHeaderInSection(section));
        for (int row = 0; row < items.end - items.first; ++row)
            positions.append(delegate->heightForRowAtIndexPath
                                 ? delegate->heightForRowAtIndexPath({section, row})
                                 : defaultRowHeight);
        if (layout().rowForIndexPath({section, LQFooterRow}))
            positions.append(delegate->heightForFooterInSection(section));
    }
}

void LQTableView::reloadData() {
    layoutKnown = false;
    loaded = true;
    slide.stop();
    slidingSections.clear();
    measure();
    releaseAll();
    updateScrollRange();
    loadVisibleRows();
}

void LQTableView::reloadSections(const QSet<int>& sections) {
    slidingSections = sections;
    slide.stop();
    slide.setStartValue(viewport()->width());
    slide.setEndValue(0);
    slide.start();
    for (const int section : sections) {
        const auto items = layout().itemsInSection(section);
        for (LoadedRow& row : rows) {
            if (!items.contains(row.row))
                continue;
            release(row);
            row = load(row.row);
        }
    }
    hideFreeCells();
}

void LQTableView::reloadIndexPath(const LQIndexPath& path) {
    const auto row = rowForIndexPath(path);
    const auto found =
        std::find_if(rows.begin(), rows.end(), [&](const LoadedRow& r) { return r.row == row; });
    if (!row || found == rows.end())
        return;
    release(*found);
    *found = load(*row);
    hideFreeCells();
}

// The rows in sight

void LQTableView::updateScrollRange() {
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setRange(0, std::max(0, positions.total() - viewport()->height()));
}

void LQTableView::loadVisibleRows() {
    if (!isVisible())
        return;
    const int top = verticalScrollBar()->value();
    const auto range = positions.rowsBetween(top, top + viewport()->height());

    // Rows leave before others come, so that their cells can be used again.
    kept.clear();
    for (LoadedRow& row : rows) {
        if (range.contains(row.row))
            kept.push_back(row);
        else
            release(row);
    }
    rows.clear();
    auto next = kept.cbegin();
    for (int row = range.first; row < range.end; ++row)
        rows.push_back(next != kept.cend() && next->row == row ? *next++ : load(row));
    hideFreeCells();
}

LQTableView::LoadedRow LQTableView::load(int row) {
    LoadedRow made{row, nullptr, nullptr};
    const LQIndexPath path = *indexPathForRow(row);
    if (path.row == LQHeaderRow) {
        made.view = delegate.ask(nullptr, &LQTableViewDelegate::viewForHeaderInSection, path.section);
    } else if (path.row == LQFooterRow) {
        made.view = delegate.ask(nullptr, &LQTableViewDelegate::viewForFooterInSection, path.section);
    } else {
        loadingRow = row;
        made.cell = dataSource.ask(nullptr, &LQTableViewDataSource::cellForRowAtIndexPath, path);
        loadingRow = -1;
        made.view = made.cell;
    }
    if (made.view) {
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
    const bool slides =
        row.cell && !slidingSections.isEmpty() && slidingSections.contains(indexPathForRow(row.row)->section);
    row.view->setGeometry(slides ? slide.currentValue().toInt() : 0,
                          positions.top(row.row) - verticalScrollBar()->value(), viewport()->width(),
                          positions.height(row.row));
}

void LQTableView::release(LoadedRow& row) {
    if (row.view && row.cell && cellMakers.contains(row.cell->reuseIdentifier())) {
        freeCells[row.cell->reuseIdentifier()].push_back(row.cell);
    } else if (row.view) {
        // Later, since this may be the answer to a click on one of its buttons.
        row.view->hide();
        row.view->deleteLater();
    }
    row.view = row.cell = nullptr;
}

void LQTableView::releaseAll() {
    for (LoadedRow& row : rows)
        release(row);
    rows.clear();
}

void LQTableView::hideFreeCells() {
    for (const auto& cells : std::as_const(freeCells))
        for (LQTableViewCell* cell : cells)
            cell->hide();
}

LQTableViewCell* LQTableView::dequeueReusableCellWithIdentifier(const QString& identifier) {
    const CellMaker maker = cellMakers.value(identifier);
    if (!maker)
        return nullptr;
    auto& free = freeCells[identifier];
    LQTableViewCell* cell = nullptr;
    if (free.empty()) {
        cell = maker(viewport());
        cell->setReuseIdentifier(identifier);
    } else {
        cell = free.back();
        free.pop_back();
    }
    cell->setHighlighted(false);
    cell->setSelected(selectedRows.contains(loadingRow));
    return cell;
}

LQTableViewCell* LQTableView::cellForRow(int row) const {
    const int index = rows.empty() ? -1 : row - rows.front().row;
    return index >= 0 && index < int(rows.size()) ? rows[size_t(index)].cell : nullptr;
}

LQTableViewCell* LQTableView::cellForIndexPath(const LQIndexPath& path) const {
    return cellForRow(rowForIndexPath(path).value_or(-1));
}

std::optional<LQIndexPath> LQTableView::indexPathForCell(const LQTableViewCell* cell) const {
    for (const LoadedRow& row : rows)
        if (cell && row.cell == cell)
            return indexPathForRow(row.row);
    return {};
}

// Scrolling

void LQTableView::scrollContentsBy(int, int dy) {
    viewport()->scroll(0, dy);
    loadVisibleRows();
    if (pointer)
        highlightUnder(*pointer);
}

void LQTableView::showEvent(QShowEvent* event) {
    QAbstractScrollArea::showEvent(event);
    if (loaded)
        loadVisibleRows();
    else if (dataSource->numberOfRowsInSection)
        reloadData();
}

void LQTableView::resizeEvent(QResizeEvent* event) {
    QAbstractScrollArea::resizeEvent(event);
    updateScrollRange();
    loadVisibleRows();
    for (const LoadedRow& row : rows)
        place(row);
}

void LQTableView::scrollToRowAtIndexPath(const LQIndexPath& path, LQTableViewScrollPosition position,
                                         bool animated) {
    const auto row = rowForIndexPath(path);
    if (!row || *row >= positions.count())
        return;
    const int spare = viewport()->height() - positions.height(*row);
    const int above = position == LQTableViewScrollPosition::Top      ? 0
                      : position == LQTableViewScrollPosition::Middle ? spare / 2
                                                                      : spare;
    scroller->scrollTo(std::max(0, positions.top(*row) - above), animated);
}

void LQTableView::scrollRowToVisible(int row) {
    if (row < 0 || row >= positions.count())
        return;
    const int bottom = positions.top(row + 1) - viewport()->height();
    const int value = verticalScrollBar()->value();
    if (positions.top(row) < value || positions.height(row) > viewport()->height())
        scroller->scrollTo(positions.top(row), false);
    else if (bottom > value)
        scroller->scrollTo(bottom, false);
}

std::optional<int> LQTableView::rowAt(const QPoint& point) const {
    return viewport()->rect().contains(point) ? positions.rowAt(point.y() + verticalScrollBar()->value())
                                              : std::nullopt;
}

std::optional<int> LQTableView::nextItem(int from, int step) const {
    for (int row = from + step; row >= 0 && row < rowCount(); row += step)
        if (indexPathForRow(row)->row >= 0)
            return row;
    return {};
}
