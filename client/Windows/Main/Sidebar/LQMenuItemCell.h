#pragma once

#include "LQMenuItem.h"
#include "Widgets/Style/LQStyledView.h"

#include <QAbstractButton>

class LQImageView;

// A page's row in the sidebar: icon or cover, title, badge. Song lists have a
// context menu. The colours come from the style adapter.
class LQMenuItemCell : public QAbstractButton, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(QColor highlightedBackgroundColor MEMBER highlightedBackgroundColor)
    Q_PROPERTY(QColor selectedBackgroundColor MEMBER selectedBackgroundColor)
    Q_PROPERTY(QColor textColor MEMBER textColor)
    Q_PROPERTY(QColor selectedTextColor MEMBER selectedTextColor)
    Q_PROPERTY(QColor iconColor MEMBER iconColor)
    Q_PROPERTY(QColor selectedIconColor MEMBER selectedIconColor)
public:
    explicit LQMenuItemCell(QWidget* parent = nullptr);

    // Shows the row; again after each change of it.
    void bindData(const LQMenuItemPtr& menu);
    const LQMenuItemPtr& menuItem() const { return item; }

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
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    QRect contentRect() const; // the rounded area that shows hover and selection
    void updateIcon();
    void loadIcon();

    LQMenuItemPtr item;
    LQImageView* actionImage;
    QString shownImage;
    bool showsCover = false;
    QColor highlightedBackgroundColor;
    QColor selectedBackgroundColor;
    QColor textColor;
    QColor selectedTextColor;
    QColor iconColor;
    QColor selectedIconColor;
};
