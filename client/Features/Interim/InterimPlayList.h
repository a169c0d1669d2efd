#pragma once

#include "Widgets/Base/LQView.h"

class InterimPlayer;
class LQLabel;
class LQTableView;

// The queue at the window's side: a click plays a song, the current one is marked.
class InterimPlayList : public LQPrimaryBackgroundView {
    Q_OBJECT
public:
    explicit InterimPlayList(std::shared_ptr<InterimPlayer> player);

    void viewDidChangeStyle() override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void reload();

    const std::shared_ptr<InterimPlayer> player_;
    LQLabel* title_;
    LQLabel* count_;
    LQLabel* empty_;
    QWidget* clear_;
    LQTableView* list_;
};
