#pragma once

#include "Widgets/Style/LQStyledView.h"

class LQIconButton;
class LQSecondaryLabel;

// A header row: a title and, when asked for, an icon button at the right. As
// high as the style's sectionHeaderHeight.
class LQSectionHeaderView : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    explicit LQSectionHeaderView(QWidget* parent = nullptr);

    LQSecondaryLabel* titleLabel() const { return title_; }
    // Made at the first call, with the refresh icon. Needs an accessible name.
    LQIconButton* operationButton();

    void viewDidChangeStyle() override;

protected:
    // How far title and button sit below the middle.
    virtual int titleLabelMarginTop() const { return 0; }
    void resizeEvent(QResizeEvent* event) override;

private:
    void layoutSubviews();

    LQSecondaryLabel* title_;
    LQIconButton* button_ = nullptr;
};

// A header within a list, parted from the rows above by a line. As high as the
// style's innerSectionHeaderHeight.
class LQInnerSectionHeaderView : public LQSectionHeaderView {
    Q_OBJECT
public:
    using LQSectionHeaderView::LQSectionHeaderView;

protected:
    int titleLabelMarginTop() const override { return 6; }
    void paintEvent(QPaintEvent* event) override;
};

// A line below a section. As high as the style's sectionFooterHeight.
class LQSectionFooterView : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    explicit LQSectionFooterView(QWidget* parent = nullptr);
    void viewDidChangeStyle() override { update(); }

protected:
    void paintEvent(QPaintEvent* event) override;
};
