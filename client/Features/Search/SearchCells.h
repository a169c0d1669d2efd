#pragma once

#include "Widgets/Section/LQTableViewCell.h"

// A suggested text, with what has been typed in the accent colour.
class LQSearchMenuItemCell : public LQTableViewCell {
    Q_OBJECT
public:
    explicit LQSearchMenuItemCell(QWidget* parent = nullptr);

    void updateText(const QString& text, const QString& query);
    const QString& text() const { return text_; }
    void viewDidChangeStyle() override;

protected:
    void layoutSubviews() override;

private:
    LQView* highlightBackground_;
    LQView* highlightColor_;
    QString text_;
    QString query_;
};

// With a button that forgets the word, there while the row is highlighted.
class LQSearchHistoryCell : public LQSearchMenuItemCell {
    Q_OBJECT
public:
    explicit LQSearchHistoryCell(QWidget* parent = nullptr);
    void setHighlighted(bool value) override;

signals:
    void removeClicked(const QString& word);
};
