#include "Gallery.h"

#include "Style/LQStyle.h"
#include "Utils/LQImageUtils.h"
#include "View/Button/LQIconButton.h"
#include "View/Image/LQImageView.h"
#include "View/Label/LQStyledLabels.h"
#include "View/Section/LQSectionHeaderView.h"
#include "View/Section/LQTableView.h"

#include <QHBoxLayout>
#include <QTimer>

namespace {

class SongCell : public LQTableViewCell {
    Q_OBJECT
public:
    explicit SongCell(QWidget* parent) : LQTableViewCell(parent), length(new LQSecondaryLabel("03:58")) {
        auto* const hover = new LQView;
        hover->setBackgroundColor(LQStyle::currentStyle()->CC4);
        auto* const chosen = new LQView;
        chosen->setBackgroundColor(LQStyle::currentStyle()->CB3);
        setHighlightedBackgroundView(hover);
        setSelectedBackgroundView(chosen);
        textLabel()->setHighlightedTextColor(LQStyle::currentStyle()->CA0);
        imageView()->setCornerLevel(1);
        setAccessoryView(length);
    }
    LQSecondaryLabel* length;
};

QWidget* makePage() {
    static const char* const songs[] = {"夜曲",
                                        "Evening Song",
                                        "晴天 (Live at 台北小巨蛋 2019, 含未收录曲目)",
                                        "Пісня про рушник",
                                        "七里香",
                                        "Für Elise – Klavierstück a-Moll WoO 59"};
    auto* const page = new QWidget;
    auto* const row = new QHBoxLayout(page);
    auto* const table = new LQTableView;
    table->registerCell<SongCell>("song");
    table->setDataSource(page, {
                                   .numberOfRowsInSection = [](int section) { return section ? 60 : 3; },
                                   .cellForRowAtIndexPath =
                                       [table](const LQIndexPath& path) {
                                           auto* cell = table->dequeueReusableCellWithIdentifier("song");
                                           cell->textLabel()->setText(songs[(path.section + path.row) % 6]);
                                           cell->imageView()->setImage(LQImageUtils::imageWithColor(
                                               QColor::fromHsv((path.row * 67) % 360, 90, 220), {32, 32}, 0));
                                           return cell;
                                       },
                                   .numberOfSections = [] { return 2; },
                               });
    table->setDelegate(
        page,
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
                auto* const header = section ? new LQInnerSectionHeaderView : new LQSectionHeaderView;
                header->titleLabel()->setText(section ? "播放列表 Queue" : "搜索历史 History");
                header->operationButton()->setIconType(section ? LQIconButton::Refresh : LQIconButton::Trash);
                return header;
            },
            .viewForFooterInSection = [](int) { return new LQSectionFooterView; },
        });
    table->setMinimumSize(420, 460);
    row->addWidget(table);
    QTimer::singleShot(50, table, [table] {
        table->selectRowAtIndexPath({1, 1});
        table->highlightLowerRow();
        table->highlightLowerRow();
    });
    return page;
}

const GalleryPage page("lists", makePage);

} // namespace

#include "ListsPage.moc"
