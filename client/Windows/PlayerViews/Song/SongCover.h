#pragma once

#include "Widgets/Image/LQImageView.h"

// An album's cover, or a note where a song has none.
class SongCover : public LQImageView {
    Q_OBJECT
public:
    explicit SongCover(QWidget* parent = nullptr);

    void viewDidChangeStyle() override;

protected:
    void paintEvent(QPaintEvent* event) override;
};
