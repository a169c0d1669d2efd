#pragma once

#include "Base/Core/LQIndexPath.h"

#include <optional>
#include <vector>

// The rows of an index path that are not items.
inline constexpr int LQHeaderRow = -1;
inline constexpr int LQFooterRow = -2;

// The flat rows of a sectioned list, laid end to end: each section's header,
// items and footer. Knows nothing of widgets.
class SectionLayout {
public:
    struct Section {
        int items = 0;
        bool header = false;
        bool footer = false;
    };
    struct Range {
        int first = 0;
        int end = 0; // one past the last
        bool contains(int row) const { return row >= first && row < end; }
        bool operator==(const Range&) const = default;
    };

    SectionLayout() = default;
    explicit SectionLayout(std::vector<Section> inOrder);

    int sectionCount() const { return int(sections_.size()); }
    int rowCount() const { return starts_.back(); }
    std::optional<LQIndexPath> indexPathForRow(int row) const;
    std::optional<int> rowForIndexPath(const LQIndexPath& path) const;
    // The item rows of a section, without its header and footer.
    Range itemsInSection(int section) const;

private:
    std::vector<Section> sections_;
    std::vector<int> starts_{0}; // the first row of each section, then the row count
};

// Where the rows lie, in whole pixels from the top of the list.
class RowPositions {
public:
    void clear() {
        tops_.assign(1, 0);
        exactEnd_ = 0;
    }
    void reserve(int rows) { tops_.reserve(size_t(rows) + 1); }
    void append(double height);

    int count() const { return int(tops_.size()) - 1; }
    int top(int row) const { return tops_[size_t(row)]; }
    int height(int row) const { return top(row + 1) - top(row); }
    int total() const { return tops_.back(); }
    // The row at a height, or none above the first and below the last.
    std::optional<int> rowAt(int y) const;
    // The rows of which some part lies between two heights.
    SectionLayout::Range rowsBetween(int top, int bottom) const;

private:
    std::vector<int> tops_{0}; // one more than there are rows
    double exactEnd_ = 0;
};
