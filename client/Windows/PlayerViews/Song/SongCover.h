#pragma once

#include "Widgets/Image/LQImageView.h"

class LQStyle;

// An album's cover, or a note where a song has none.
class SongCover : public LQImageView {
    Q_OBJECT
public:
    explicit SongCover(QWidget* parent = nullptr);

    // Until it has come there is a note, not another song's cover.
    void showCover(const QString& address);
    // On a ground that is dark in both styles.
    void setAlwaysDark();

    void viewDidChangeStyle() override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const LQStyle& style() const;

    bool isAlwaysDark_ = false;
};
