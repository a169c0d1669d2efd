#pragma once

#include "Widgets/Button/LQIconButton.h"

// Lies over the play bar's cover: an arrow on a veil while the pointer is there.
class CoverButton : public LQToolbarButton {
    Q_OBJECT
public:
    explicit CoverButton(QWidget* parent);

    void setPresented(bool presented); // the player that it opens is open

protected:
    void paintEvent(QPaintEvent* event) override;
};
