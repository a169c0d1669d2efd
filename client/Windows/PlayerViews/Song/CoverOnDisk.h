#pragma once

#include <QWidget>

class LQImageView;
class SongCover;

// The playing song's cover, in front of a disc that shows the same picture. The
// next song's fades in on both at once.
class CoverOnDisk : public QWidget {
    Q_OBJECT
public:
    static constexpr int crescent = 24; // of the disc, beside the cover

    // `side` of the cover, which may be made smaller; `shade` darkens the disc, 0 to 1.
    CoverOnDisk(int side, double shade, QWidget* parent);

    void setAlwaysDark();

signals:
    void coverChanged(const QImage& cover); // null: the song has none

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void playItemChanged();
    void show(const QImage& cover, bool fades);

    const QSize pictureSize_;
    QString address_, shownAddress_;
    double scale_ = 0; // of the screens that the cover was asked for
    LQImageView* diskRoundView_;
    SongCover* coverImageView_;
};
