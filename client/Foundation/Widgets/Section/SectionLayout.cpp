#include "SectionLayout.h"

#include <algorithm>
#include <cmath>

SectionLayout::SectionLayout(std::vector<Section> inOrder) : sections(std::move(inOrder)) {
    starts.reserve(sections.size() + 1);
    for (const Section& section : sections)
        starts.push_back(starts.back() + section.header + section.items + section.footer);
}

std::optional<LQIndexPath> SectionLayout::indexPathForRow(int row) const {
    if (row < 0 || row >= rowCount())
        return {};
    // Empty sections share their start with the next one; the last of them holds the row.
    const auto next = std::upper_bound(starts.begin(), starts.end(), row);
    const int index = next - starts.begin() - 1;
    const Section& section = sections[size_t(index)];
    const int item = row - starts[size_t(index)] - section.header;
    if (item < 0)
        return LQIndexPath{index, LQHeaderRow};
    return LQIndexPath{index, item < section.items ? item : LQFooterRow};
}

std::optional<int> SectionLayout::rowForIndexPath(const LQIndexPath& path) const {
    if (path.section < 0 || path.section >= int(sections.size()))
        return {};
    const Section& section = sections[size_t(path.section)];
    const Range items = itemsInSection(path.section);
    if (path.row == LQHeaderRow && section.header)
        return items.first - 1;
    if (path.row == LQFooterRow && section.footer)
        return items.end;
    if (path.row >= 0 && path.row < section.items)
        return items.first + path.row;
    return {};
}

SectionLayout::Range SectionLayout::itemsInSection(int section) const {
    if (section < 0 || section >= int(sections.size()))
        return {};
    const int first = starts[size_t(section)] + sections[size_t(section)].header;
    return {first, first + sections[size_t(section)].items};
}

void RowPositions::append(double height) {
    // Rounding the sum and not each height keeps long lists of fractional rows in place.
    exactEnd += std::max(0.0, height);
    tops.push_back(int(std::lround(exactEnd)));
}

std::optional<int> RowPositions::rowAt(int y) const {
    if (y < 0 || y >= total())
        return {};
    return std::upper_bound(tops.begin(), tops.end(), y) - tops.begin() - 1;
}

SectionLayout::Range RowPositions::rowsBetween(int top, int bottom) const {
    top = std::max(top, 0);
    bottom = std::min(bottom, total());
    if (top >= bottom)
        return {};
    return {*rowAt(top), *rowAt(bottom - 1) + 1};
}
