#pragma once

#include "Widgets/Base/LQView.h"

// How much more of basses, trebles and room: three sliders and a way back.
class LQPlayerSoundEffectBoostVC : public LQView {
    Q_OBJECT
public:
    explicit LQPlayerSoundEffectBoostVC(QWidget* parent = nullptr);

signals:
    void valueChanged(); // the listener has moved a slider
};
