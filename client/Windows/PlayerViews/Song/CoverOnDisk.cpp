#include "CoverOnDisk.h"

#include "Player/Service/LQPlayerService.h"
#include "Song/LQSong.h"
#include "SongCover.h"
#include "Widgets/Image/LQImageLoader.h"
#include "Widgets/Image/LQImageUtils.h"
#include "platform/NotificationCenter.h"

#include <QTimer>

CoverOnDisk::CoverOnDisk(int side, double shade, QWidget* parent)
    : QWidget(parent), pictureSize_(side, side), diskRoundView_(new LQImageView(this)),
      coverImageView_(new SongCover(this)) {
    resize(side + crescent, side);
    diskRoundView_->setRounded(true);
    diskRoundView_->setImageScaling(LQImageView::ScaleToFill);
    diskRoundView_->setBackgroundColor(QColor(0x333333));
    diskRoundView_->setOverlayColor(QColor::fromRgbF(0, 0, 0, float(shade)));
    coverImageView_->setCornerLevel(2);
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
    const double scale = LQImageUtils::screenScale();
    if (!address.isEmpty() && address == address_ && scale == scale_)
        return;
    address_ = address;
    scale_ = scale;
    auto& loader = LQImageLoader::sharedInstance();
    loader.cancel(this);
    const QUrl picture = LQImageLoader::addressFor(address, pictureSize_);
    const QImage known = loader.cachedImage(picture);
    if (address.isEmpty() || !known.isNull())
        show(known, !coverImageView_->image().isNull()); // the first is there from the start
    else
        loader.load(this, picture, [this](const QImage& cover) {
            if (!cover.isNull() || address_ != shownAddress_) // else the one for the former screens stays
                show(cover, true);
        });
}

void CoverOnDisk::show(const QImage& cover, bool fades) {
    coverImageView_->setImage(cover, fades);
    diskRoundView_->setImage(cover, fades);
    shownAddress_ = address_;
    emit coverChanged(cover);
}

void CoverOnDisk::paintEvent(QPaintEvent*) {
    if (scale_ != LQImageUtils::screenScale())
        playItemChanged();
}

void CoverOnDisk::resizeEvent(QResizeEvent*) {
    diskRoundView_->setGeometry(crescent, 0, height(), height());
    coverImageView_->setGeometry(0, 0, height(), height());
}
