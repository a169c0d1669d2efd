/*
 * Converts between flat row numbers and index paths, and between rows and pixels. Both classes
 * keep running sums with a leading 0 and a closing total, so a lookup by position is a binary
 * search and the extent of an entry is the difference of two neighbours. Numbers outside the list
 * give an empty result.
 */
#include "SectionLayout.h"

#include <algorithm>
#include <cmath>

SectionLayout::SectionLayout(std::vector<Section> inOrder) : sections_(std::move(inOrder)) {
    starts_.reserve(sections_.size() + 1);
    // A header with 3 items, an empty section, then 2 items with a footer give starts of 0, 4, 4,
    // 7. Row 4 belongs to the third section, and row 6 is its footer.
    for (const Section& section : sections_)
        starts_.push_back(starts_.back() + section.header + section.items + section.footer);
}

std::optional<LQIndexPath> SectionLayout::indexPathForRow(int row) const {
    if (row < 0 || row >= rowCount())
        return {};
    // Empty sections share their start with the next one; the last of them holds the row.
    const auto next = std::upper_bound(starts_.begin(), starts_.end(), row);
    const int index = next - starts_.begin() - 1;
    const Section& section = sections_[size_t(index)];
    const int item = row - starts_[size_t(index)] - section.header;
    if (item < 0)
        return LQIndexPath{index, LQHeaderRow};
    return LQIndexPath{index, item < section.items ? item : LQFooterRow};
}

std::optional<int> SectionLayout::rowForIndexPath(const LQIndexPath& path) const {
    if (path.section < 0 || path.section >= int(sections_.size()))
        return {};
    const Section& section = sections_[size_t(path.section)];
    const Range items = itemsInSection(path.section);
    // A header asked for where the section has none matches no branch and gives an empty result.
    if (path.row == LQHeaderRow && section.header)
        return items.first - 1;
    if (path.row == LQFooterRow && section.footer)
        return items.end;
    if (path.row >= 0 && path.row < section.items)
        return items.first + path.row;
    return {};
}

SectionLayout::Range SectionLayout::itemsInSection(int section) const {
    if (section < 0 || section >= int(sections_.size()))
        return {};
    const int first = starts_[size_t(section)] + sections_[size_t(section)].header;
    return {first, first + sections_[size_t(section)].items};
}

void RowPositions::append(double height) {
    // Rounding the sum and not each height keeps long lists of fractional rows in place.
    exactEnd_ += std::max(0.0, height);
    tops_.push_back(int(std::lround(exactEnd_)));
}

std::optional<int> RowPositions::rowAt(int y) const {
    if (y < 0 || y >= total())
        return {};
    // Rows of no height share their top with the next one; the search passes over them to the row
    // that really covers y.
    return std::upper_bound(tops_.begin(), tops_.end(), y) - tops_.begin() - 1;
}

SectionLayout::Range RowPositions::rowsBetween(int top, int bottom) const {
    top = std::max(top, 0);
    bottom = std::min(bottom, total());
    if (top >= bottom)
        return {};
    // bottom is exclusive, so the last pixel is bottom - 1. With tops 0, 20, 41, 61, the span from
    // 20 to 41 holds row 1 alone.
    return {*rowAt(top), *rowAt(bottom - 1) + 1};
}
