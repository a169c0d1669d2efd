#pragma once

#include "LQMenuItem.h"
#include "Widgets/Base/LQView.h"

class LQAccessoryButton;
class LQLabel;

// The heading of a group in the sidebar. Groups of song lists fold, and the
// user's own can get a new one.
class LQGroupMenuCell : public LQView {
    Q_OBJECT
public:
    explicit LQGroupMenuCell(QWidget* parent = nullptr);

    void bindData(const LQMenuItemPtr& group);
    const LQGroupMenuItem* menuItem() const { return item_.get(); }

    void viewDidChangeStyle() override;
    QSize sizeHint() const override;

signals:
    void expandToggled(LQGroupMenuItem::BusinessType group, bool expand);
    void createListTapped();
    void refreshTapped(LQGroupMenuItem::BusinessType group);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    std::shared_ptr<LQGroupMenuItem> item_;
    LQLabel* actionTitle_;
    LQAccessoryButton* createBtn_;
    LQAccessoryButton* moreOrLessBtn_;
};
