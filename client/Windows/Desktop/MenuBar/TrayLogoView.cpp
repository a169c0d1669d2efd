#include "TrayLogoView.h"

#include "Widgets/Base/LQSight.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int waveStep = 250; // ms
constexpr int iconLogoSide = 16;
constexpr double waveHeight = 0.5, radiansPerPoint = 0.5;

} // namespace

TrayLogoView::TrayLogoView(QWidget* parent) : QWidget(parent), sight_(new LQSight(this)) {
    connect(sight_, &LQSight::changed, this, &TrayLogoView::updateWave);
    setFixedSize(side, side);
    setCursor(Qt::PointingHandCursor);
    setAccessibleName(u"显示主窗口"_s);
}

void TrayLogoView::setPlaying(bool playing) {
    isPlaying_ = playing;
    updateWave();
}

void TrayLogoView::updateWave() {
    if (isPlaying_ && sight_->isSeen())
        wave_.start(waveStep, this);
    else
        wave_.stop();
}

void TrayLogoView::setProgress(double progress) {
    progress_ = progress;
    update();
}

void TrayLogoView::timerEvent(QTimerEvent*) {
    if (--phase_ < 0)
        phase_ = side;
    if (progress_ > 0)
        update();
}

QImage TrayLogoView::picture() const {
    const QImage logo = LQImageUtils::imageNamed(u"tray_logo"_s);
    return filled(LQStyle::currentStyle()->isNight ? LQImageUtils::imageWithTintColor(logo, Qt::white)
                                                   : logo);
}

QImage TrayLogoView::icon() const {
    QImage icon = LQImageUtils::imageWithColor(Qt::white, {side, side}, side / 2.0);
    QPainter painter(&icon);
    painter.drawImage(QPointF(side - iconLogoSide, side - iconLogoSide) / 2,
                      filled(LQImageUtils::imageNamed(u"tray_logo"_s, iconLogoSide)));
    return icon;
}

QImage TrayLogoView::filled(QImage logo) const {
    if (progress_ <= 0)
        return logo;
    const double top = side - fillHeight(progress_);
    QPainterPath water({0, double(side)});
    for (int x = 0; x <= side; ++x)
        water.lineTo(x, top - waveHeight * std::sin(radiansPerPoint * x + phase_));
    water.lineTo(side, side);
    QPainter painter(&logo);
    painter.scale(LQImageUtils::sizeInPoints(logo).width() / side,
                  LQImageUtils::sizeInPoints(logo).height() / side);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setCompositionMode(QPainter::CompositionMode_SourceAtop); // within the logo's shape
    painter.fillPath(water, LQStyle::currentStyle()->CA0);
    return logo;
}

void TrayLogoView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(rect(), picture());
}

void TrayLogoView::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        emit clicked();
}
