/*
 * Checks two calculations that need no window. SectionLayout numbers the headers, items and
 * footers of all sections in one run and converts between such a number and an index path;
 * RowPositions adds up row heights and finds the rows at a given height. What lies outside yields
 * nullopt or an empty range.
 */
#include "Widgets/Section/SectionLayout.h"

#include <gmock/gmock.h>

void PrintTo(const LQIndexPath& path, std::ostream* out) {
    *out << '(' << path.section << ", " << path.row << ')';
}

TEST(SectionLayout, mapsRowsToPlacesAndBack) {
    // Three rows, none and two make five; the items of section 0 start at 1, after the header.
    const SectionLayout layout({{.items = 2, .header = true}, {}, {.items = 1, .footer = true}});
    const std::vector<LQIndexPath> rows{{0, LQHeaderRow}, {0, 0}, {0, 1}, {2, 0}, {2, LQFooterRow}};

    ASSERT_EQ(layout.rowCount(), 5);
    for (int row = 0; row < 5; ++row) {
        EXPECT_EQ(layout.indexPathForRow(row), rows[size_t(row)]);
        EXPECT_EQ(layout.rowForIndexPath(rows[size_t(row)]), row);
    }
    for (const int none : {-1, 5})
        EXPECT_EQ(layout.indexPathForRow(none), std::nullopt);
    for (const LQIndexPath none : {LQIndexPath{1, -1}, {1, 0}, {0, -2}, {0, 2}, {3, 0}, {-1, 0}, {0, -3}})
        EXPECT_EQ(layout.rowForIndexPath(none), std::nullopt) << testing::PrintToString(none);
    EXPECT_EQ(layout.itemsInSection(0), (SectionLayout::Range{1, 3}));
    EXPECT_EQ(SectionLayout().rowCount(), 0);
}

TEST(RowPositions, findsTheRowsBetweenTwoHeights) {
    RowPositions rows;
    // The rows start at 0, 10, 10 and 30.5, and the last ends at 51; an end is not part of its
    // row.
    for (const double height : {10.0, 0.0, 20.5, 20.5})
        rows.append(height);

    EXPECT_EQ(rows.total(), 51);
    EXPECT_EQ(rows.rowAt(9), 0);
    EXPECT_EQ(rows.rowAt(10), 2); // past the row without height
    EXPECT_EQ(rows.rowAt(50), 3);
    EXPECT_EQ(rows.rowAt(51), std::nullopt);
    EXPECT_EQ(rows.rowAt(-1), std::nullopt);
    EXPECT_EQ(rows.rowsBetween(0, 10), (SectionLayout::Range{0, 1}));
    EXPECT_EQ(rows.rowsBetween(5, 1000), (SectionLayout::Range{0, 4}));
    EXPECT_EQ(rows.rowsBetween(60, 70), SectionLayout::Range{});
    rows.clear();
    EXPECT_EQ(rows.rowsBetween(0, 100), SectionLayout::Range{});
}
