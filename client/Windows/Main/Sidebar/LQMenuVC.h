#pragma once

#include "Widgets/Base/LQView.h"

class LQMenuItemCell;
class LQMenuViewModel;
class LQWindowControlView;
class QScrollArea;

// The sidebar: the window's buttons and, below them, the rows of the model.
class LQMenuVC : public LQView {
    Q_OBJECT
public:
    static constexpr int sidebarWidth = 176;
    static constexpr int iconsWidth = 48; // cut off before the texts

    explicit LQMenuVC(LQMenuViewModel& model, QWidget* parent = nullptr);

    void viewDidChangeStyle() override;
    bool mouseDownCanMoveWindow() const override { return true; }

signals:
    // A page was clicked; it may need a signed-in user first.
    void tabRequested(int index, bool needsLogin);
    void openRequested(const QUrl& page);
    // With an empty mode the player keeps its own.
    void playCollectRequested(const QString& identifier, const QString& mode);
    void mainMenuRequested(const QPoint& globalPosition);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void reloadData();
    void rebind(int index);
    QWidget* makeEntry();
    QWidget* makeHeading();

    LQMenuViewModel& model_;
    LQWindowControlView* windowControlView_;
    QWidget* mainMenuButton_;
    QScrollArea* scrollView_;
    QWidget* rows_;
    std::vector<QWidget*> menuViews_; // one for each row of the model
};
