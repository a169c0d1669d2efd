#pragma once

#include "Widgets/Base/LQView.h"

// The line that is being sung, for a strip in the desktop's panel: small, and in
// colours that follow the desktop's appearance. The settings of the desktop lyric
// don't concern it.
class LQTrayLyricVC : public LQView {
    Q_OBJECT
public:
    explicit LQTrayLyricVC(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {300, 22}; }

signals:
    void doubleClicked();

protected:
    void mouseDoubleClickEvent(QMouseEvent* event) override;
};
