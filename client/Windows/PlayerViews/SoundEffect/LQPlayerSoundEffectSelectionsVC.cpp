#include "LQPlayerSoundEffectSelectionsVC.h"

#include "Widgets/Label/LQLabel.h"
#include "Widgets/Section/LQTableView.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int rowHeight = 36;
const QString cellIdentifier = u"SoundEffectCell"_s;

class Cell : public LQTableViewCell {
public:
    explicit Cell(QWidget* parent) : LQTableViewCell(parent), highlight_(new LQView) {
        highlight_->setCornerRadius(2);
        setHighlightedBackgroundView(highlight_);
    }

    void show(const QString& title, bool chosen) {
        isChosen_ = chosen;
        textLabel()->setText(chosen ? title + u"  ✓"_s : title);
        setAccessibleName(title);
        viewDidChangeStyle();
    }

    void viewDidChangeStyle() override {
        const auto style = LQStyle::currentStyle();
        highlight_->setBackgroundColor(style->CA0);
        textLabel()->setTextColor(isChosen_ ? style->CA0 : style->CB0);
    }

private:
    LQView* highlight_;
    bool isChosen_ = false;
};

} // namespace

LQPlayerSoundEffectSelectionsVC::LQPlayerSoundEffectSelectionsVC(QWidget* parent)
    : LQView(parent), tableView_(new LQTableView(this)) {
    tableView_->registerCell<Cell>(cellIdentifier);
    tableView_->setBackgroundColor(Qt::transparent);
    tableView_->setShowsVerticalScrollIndicator(false);
    tableView_->setDataSource(
        this, {.numberOfRowsInSection = [this](int) { return int(titles_.size()); },
               .cellForRowAtIndexPath =
                   [this](const LQIndexPath& path) {
                       LQTableViewCell* const cell =
                           tableView_->dequeueReusableCellWithIdentifier(cellIdentifier);
                       static_cast<Cell*>(cell)->show(titles_[path.row], path.row == selectedIndex_);
                       return cell;
                   }});
    tableView_->setDelegate(this, {.heightForRowAtIndexPath = [](const auto&) { return rowHeight; },
                                   .didSelectRowAtIndexPath =
                                       [this](const LQIndexPath& path) {
                                           if (onSelect_)
                                               onSelect_(titles_[path.row], path.row);
                                           setSelectedIndex(path.row);
                                       }});
}

void LQPlayerSoundEffectSelectionsVC::bindSelectionTitles(const QStringList& titles, qsizetype index) {
    titles_ = titles;
    selectedIndex_ = index;
    tableView_->reloadData();
}

void LQPlayerSoundEffectSelectionsVC::setSelectedIndex(qsizetype index) {
    if (std::exchange(selectedIndex_, index) != index)
        tableView_->reloadData();
}

void LQPlayerSoundEffectSelectionsVC::focusOnSelected() {
    if (selectedIndex_ >= 0 && selectedIndex_ < titles_.size())
        tableView_->scrollRowToVisible(int(selectedIndex_));
}

void LQPlayerSoundEffectSelectionsVC::resizeEvent(QResizeEvent*) {
    tableView_->setGeometry(rect().adjusted(4, 5, -4, -5));
}
