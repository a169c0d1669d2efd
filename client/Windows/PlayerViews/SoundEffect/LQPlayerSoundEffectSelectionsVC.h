#pragma once

#include "Widgets/Base/LQView.h"

#include <functional>

class LQTableView;

// Names of which one is chosen. Marks it and says so; what it means is the owner's.
class LQPlayerSoundEffectSelectionsVC : public LQView {
    Q_OBJECT
public:
    explicit LQPlayerSoundEffectSelectionsVC(QWidget* parent = nullptr);

    void bindSelectionTitles(const QStringList& titles, qsizetype selectedIndex); // outside the list: no mark
    void setSelectedIndex(qsizetype index);
    qsizetype selectedIndex() const { return selectedIndex_; }
    QString selectedTitle() const { return titles_.value(selectedIndex_); }
    void focusOnSelected(); // scrolls to it
    // Called at each click, with the mark still where it was.
    void setOnSelectBlock(std::function<void(const QString& title, int index)> block) {
        onSelect_ = std::move(block);
    }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    LQTableView* tableView_;
    QStringList titles_;
    qsizetype selectedIndex_ = -1;
    std::function<void(const QString&, int)> onSelect_;
};
