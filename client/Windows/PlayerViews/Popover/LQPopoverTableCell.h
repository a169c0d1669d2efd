#pragma once

#include "Widgets/Section/LQTableViewCell.h"

struct LQPopoverTableCellVM {
    QString text;
    QString imageName = {}; // of the application, or an address; shown after the text. Empty: none
    bool disabled = false;
    QImage highlightedImage = {}; // in the row under the pointer; null: a white form of the image
};

// A row to choose, with a check mark on the chosen one.
class LQPopoverTableCell : public LQTableViewCell {
    Q_OBJECT
public:
    static inline const QString identifier = QStringLiteral("popover-default-cell");

    explicit LQPopoverTableCell(QWidget* parent = nullptr);

    void bindData(const LQPopoverTableCellVM& viewModel);
    void setHighlighted(bool value) override; // a disabled row never is
    void setSelected(bool value) override;
    void viewDidChangeStyle() override;

protected:
    void layoutSubviews() override;

private:
    void updateLook();

    LQPopoverTableCellVM viewModel_;
    LQView* highlight_;
    LQLabel* label_;
    LQImageView* iconImageView_;
    LQImageView* selectIndicator_;
};
