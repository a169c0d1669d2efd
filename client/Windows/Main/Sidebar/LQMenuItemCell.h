#pragma once

#include "LQMenuItem.h"
#include "Widgets/Style/LQStyledView.h"

#include <QAbstractButton>

class LQImageView;

// A page's row in the sidebar: icon or cover, title, badge. Song lists have a
// context menu. The colours come from the style adapter.
class LQMenuItemCell : public QAbstractButton, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(QColor highlightedBackgroundColor MEMBER highlightedBackgroundColor_)
    Q_PROPERTY(QColor selectedBackgroundColor MEMBER selectedBackgroundColor_)
    Q_PROPERTY(QColor textColor MEMBER textColor_)
    Q_PROPERTY(QColor selectedTextColor MEMBER selectedTextColor_)
    Q_PROPERTY(QColor iconColor MEMBER iconColor_)
    Q_PROPERTY(QColor selectedIconColor MEMBER selectedIconColor_)
public:
    explicit LQMenuItemCell(QWidget* parent = nullptr);

    // Shows the row; again after each change of it.
    void bindData(const LQMenuItemPtr& menu);
    const LQMenuItemPtr& menuItem() const { return item_; }

    void viewDidChangeStyle() override;
    QSize sizeHint() const override { return {176, 37}; }

signals:
    void doubleClicked();
    void playCollect(const LQMenuItemPtr& menu);
    void updateCollect(const LQMenuItemPtr& menu);
    void deleteCollect(const LQMenuItemPtr& menu);
    void unFavoriteCollect(const LQMenuItemPtr& menu);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    QRect contentRect() const; // the rounded area that shows hover and selection
    void updateIcon();
    void loadIcon();

    LQMenuItemPtr item_;
    LQImageView* actionImage_;
    QString shownImage_;
    bool showsCover_ = false;
    QColor highlightedBackgroundColor_;
    QColor selectedBackgroundColor_;
    QColor textColor_;
    QColor selectedTextColor_;
    QColor iconColor_;
    QColor selectedIconColor_;
};
