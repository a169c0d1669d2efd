#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QWidget>

// The lowest part of the play list's panel, behind the time that stands on the play
// bar's edge. The panel is a window of its own and would cover the time; this is part
// of the main window, slides along with the panel and ends with it.
class PlayListFoot : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    // `place` is where it lies in its parent while the panel is open.
    PlayListFoot(QWidget* panel, const QRect& place, QWidget* parent);

    void viewDidChangeStyle() override { update(); }

protected:
    bool eventFilter(QObject* panel, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
};
