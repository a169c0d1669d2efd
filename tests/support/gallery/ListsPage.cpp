/*
 * Builds a gallery page with two song tables, each fed by lambdas instead of a data source class.
 * The table asks for counts, heights, headers and cells, and each cell is dequeued by its
 * identifier and then given its text and picture. Cells take their colours from the current style
 * whenever they are told that it changed. A short timer then selects and highlights rows, so that
 * those states show without a pointer or keyboard.
 */
#include "GalleryPage.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Section/LQSectionHeaderView.h"
#include "Widgets/Section/LQTableView.h"
#include "Widgets/Style/LQStyle.h"

#include <QTimer>

namespace {

class SongCell : public LQTableViewCell {
public:
    explicit SongCell(QWidget* parent) : LQTableViewCell(parent) {
        // The member initialisers below have already run, so both views exist here.
        for (LQView* const background : {hover, chosen})
            background->setCornerRadius(2);
        setHighlightedBackgroundView(hover);
        setSelectedBackgroundView(chosen);
        imageView()->setCornerLevel(1);
        setAccessoryView(new LQSecondaryLabel("03:58"));
    }

    // The base class goes first, so that its own restyling can't overwrite these colours.
    void viewDidChangeStyle() override {
        LQTableViewCell::viewDidChangeStyle();
        const auto style = LQStyle::currentStyle();
        hover->setBackgroundColor(style->CC4);
        chosen->setBackgroundColor(style->CC3);
        textLabel()->setHighlightedTextColor(style->CA0);
    }

private:
    LQView* hover = new LQView;
    LQView* chosen = new LQView;
};

LQTableView* makeTable() {
    // Static, because the cell lambda uses the titles long after this function has returned.
    static const char* const songs[] = {
        "伞骨第七根",       "Kettle in B Flat", "霓虹说明书 (Live at 七号渡口, 含未收录曲目 😀)",
        "Пісня про чайник", "积水里的鞋",       "Über den Zaun – Klavierstück in drei Sätzen"};
    auto* const table = new LQTableView;
    table->setAccessibleName("Songs");
    table->registerCell<SongCell>("song");
    table->setDataSource(table,
                         {
                             .numberOfRowsInSection = [](int section) { return section ? 60 : 3; },
                             .cellForRowAtIndexPath =
                                 [table](const LQIndexPath& path) {
                                     auto* cell = table->dequeueReusableCellWithIdentifier("song");
                                     // The 6 must match the number of titles. Section 1, row 2
                                     // gives (1 + 2) % 6 = 3, the fourth title; the section shifts
                                     // the list by one.
                                     cell->textLabel()->setText(songs[(path.section + path.row) % 6]);
                                     // The remainder keeps the hue within 0 to 359: row 6 gives
                                     // 402 % 360 = 42.
                                     cell->imageView()->setImage(LQImageUtils::imageWithColor(
                                         QColor::fromHsv((path.row * 67) % 360, 90, 220), {32, 32}, 0));
                                     return cell;
                                 },
                             .numberOfSections = [] { return 2; },
                         });
    table->setDelegate(
        table,
        {
            .heightForRowAtIndexPath =
                [](const LQIndexPath&) { return LQStyle::currentStyle()->imageCellHeight; },
            .heightForHeaderInSection =
                [](int section) {
                    return section ? LQStyle::currentStyle()->innerSectionHeaderHeight
                                   : LQStyle::currentStyle()->sectionHeaderHeight;
                },
            .heightForFooterInSection =
                [](int section) { return section ? LQStyle::currentStyle()->sectionFooterHeight : 0; },
            .viewForHeaderInSection = [](int section) -> QWidget* {
                // Both branches must convert to one pointer type, so one of these classes has to
                // derive from the other.
                auto* const header = section ? new LQInnerSectionHeaderView : new LQSectionHeaderView;
                header->titleLabel()->setText(section ? "播放列表 Queue" : "搜索历史 History");
                header->operationButton()->setIconType(section ? LQIconButton::Refresh : LQIconButton::Trash);
                header->operationButton()->setAccessibleName(section ? "Refresh" : "Clear");
                return header;
            },
            .viewForFooterInSection = [](int) { return new LQSectionFooterView; },
        });
    // With the table as context, the call is dropped if the table is destroyed first.
    QTimer::singleShot(50, table, [table] {
        table->selectRowAtIndexPath({1, 1});
        table->highlightLowerRow();
        table->highlightLowerRow();
    });
    return table;
}

// Constructed before main() has its QApplication, so widgets may be made only inside the lambda.
const GalleryPage lists("lists", [](GalleryRows& rows) {
    rows.add("Table", {sized(420, 460, makeTable()), sized(260, 460, makeTable())});
});

} // namespace
