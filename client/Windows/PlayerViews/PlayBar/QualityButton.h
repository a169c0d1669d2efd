#pragma once

#include "Widgets/Button/LQIconButton.h"

// Says in a small frame in which quality the song plays.
class QualityButton : public LQToolbarButton {
    Q_OBJECT
public:
    explicit QualityButton(QWidget* parent);

    void setQuality(qint64 quality); // 2 standard, 3 high, 4 lossless; others leave it
    void setLocal();                 // nothing to choose

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void show(const QString& text);
};
