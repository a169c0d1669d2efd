#pragma once

#include "Widgets/Base/LQView.h"

class LQImageView;
class LQLabel;

// The base of every row of a table: a picture, a title and an accessory from
// left to right, each made when it is first asked for. The table says when the
// row is highlighted (pointer or keyboard) or selected; the cell shows its
// background views accordingly and hands the state to every view inside that
// has a property "highlighted" or "selected".
//
// A subclass that has views of its own places them in layoutSubviews().
class LQTableViewCell : public LQView {
    Q_OBJECT
public:
    explicit LQTableViewCell(QWidget* parent = nullptr);

    QString reuseIdentifier() const { return identifier_; }
    void setReuseIdentifier(const QString& value) { identifier_ = value; }

    LQLabel* textLabel();
    LQImageView* imageView();
    // Width to height; 0 is square.
    void setImageRatio(double ratio);

    QWidget* accessoryView() const { return accessory_; }
    // The cell owns these three; null takes one away.
    void setAccessoryView(QWidget* view);
    void setHighlightedBackgroundView(QWidget* view);
    void setSelectedBackgroundView(QWidget* view);

    bool isHighlighted() const { return highlighted_; }
    virtual void setHighlighted(bool value);
    bool isSelected() const { return selected_; }
    // Selecting takes the highlight away.
    virtual void setSelected(bool value);

    void viewDidChangeStyle() override;

protected:
    virtual void layoutSubviews();
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void replaceBackground(QWidget*& background, QWidget* view);

    QString identifier_ = QStringLiteral("LQTableViewCell0");
    LQLabel* label_ = nullptr;
    QColor labelColor_; // the style's, as last given to the label
    LQImageView* image_ = nullptr;
    double ratio_ = 0;
    QWidget* accessory_ = nullptr;
    QWidget* highlightedBackground_ = nullptr;
    QWidget* selectedBackground_ = nullptr;
    bool highlighted_ = false;
    bool selected_ = false;
};
