#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QMenu>
#include <QWidgetAction>

// A menu in the client's look. Fill it with items of LQSystemMenuView:
//
//     LQMenu menu;
//     menu.addAction(LQSystemMenuView::itemWithTitle("Play next", "menu-next", [=] { ... }));
//     menu.exec(QCursor::pos());
class LQMenu : public QMenu, public LQStyledView {
    Q_OBJECT
public:
    explicit LQMenu(QWidget* parent = nullptr);

    // For an action's text, where "&" by itself marks the key of the next letter.
    static QString plainTitle(QString title) { return title.replace(u'&', QStringLiteral("&&")); }

    void viewDidChangeStyle() override { update(); }

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void refreshRows();
};

// The view of one item. The menu itself handles pointer and keyboard and says
// which row is the current one.
class LQMenuRow : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    LQMenuRow();

    // Called each time the row may look different: another row has become
    // current, or the item's check mark has changed.
    void refresh(const QAction& action, bool highlighted);

protected:
    virtual void itemDidChange(const QAction& action, bool highlighted) = 0;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    bool highlighted_ = false;
};
