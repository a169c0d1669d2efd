#pragma once

#include "LQMenu.h"

#include <functional>

class LQImageView;
class LQLabel;

// The row of context menus: an optional icon, a title, its keys, an arrow where a
// submenu opens. Titles line up whether there are icons or not.
class LQSystemMenuView : public LQMenuRow {
    Q_OBJECT
public:
    // `image` names a picture of the application or is its URL ("http...").
    explicit LQSystemMenuView(const QString& title, const QString& image = {});

    // An item for a menu, which takes it over with addAction() when it is the parent.
    static QWidgetAction* itemWithTitle(const QString& title, const QString& image, QObject* parent,
                                        std::function<void()> action, QMenu* submenu = nullptr);

    // Shown behind the title. The keys themselves work elsewhere.
    void setKeys(const QKeySequence& keys);

    QSize sizeHint() const override;
    void viewDidChangeStyle() override;

protected:
    void itemDidChange(const QAction& action, bool highlighted) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    LQImageView* icon_;
    LQLabel* title_;
    LQLabel* keysLabel_;
    QString iconName_; // empty for none and for URLs
    bool opensSubmenu_ = false;
    bool isHighlighted_ = false;
};

// The row of a drop-down list: a title, and a check mark on the chosen one.
class LQPopUpMenuItemView : public LQMenuRow {
    Q_OBJECT
public:
    explicit LQPopUpMenuItemView(const QString& title);

    QSize sizeHint() const override;
    void viewDidChangeStyle() override;

protected:
    void itemDidChange(const QAction& action, bool highlighted) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    LQLabel* title_;
    bool isChecked_ = false;
    bool isHighlighted_ = false;
};
