#include "CoverOnDisk.h"

#include "Player/Service/LQPlayerService.h"
#include "Song/LQSong.h"
#include "SongCover.h"
#include "platform/NotificationCenter.h"

#include <QTimer>

CoverOnDisk::CoverOnDisk(int side, double shade, QWidget* parent)
    : QWidget(parent), diskRoundView_(new LQImageView(this)), coverImageView_(new SongCover(this)) {
    resize(side + crescent, side);
    diskRoundView_->setGeometry(crescent, 0, side, side);
    diskRoundView_->setRounded(true);
    diskRoundView_->setImageScaling(LQImageView::ScaleToFill);
    diskRoundView_->setBackgroundColor(QColor(0x333333));
    diskRoundView_->setOverlayColor(QColor::fromRgbF(0, 0, 0, float(shade)));
    coverImageView_->setGeometry(0, 0, side, side);
    coverImageView_->setCornerLevel(2);
    coverImageView_->setImageSize({double(side), double(side)});
    coverImageView_->setImageDidLoadBlock([this](const QImage& cover) {
        diskRoundView_->setImage(cover, true);
        emit coverChanged(cover);
    });
    platform::NotificationCenter::defaultCenter().addObserver(this, LQPlayItemChangedNotification,
                                                              [this](const auto&) { playItemChanged(); });
    QTimer::singleShot(0, this, &CoverOnDisk::playItemChanged); // the owner listens by then
}

void CoverOnDisk::setAlwaysDark() {
    coverImageView_->setAlwaysDark();
}

void CoverOnDisk::playItemChanged() {
    const auto song = LQPlayerService::sharedInstance().currentSong();
    const QString address = song ? song->albumLogo : QString();
    if (!address.isEmpty() && address == coverImageView_->imageUrl())
        return;
    coverImageView_->setImageUrl(address);
    if (address.isEmpty()) {
        diskRoundView_->setImage({}, true);
        emit coverChanged({});
    }
}
