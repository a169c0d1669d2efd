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
    const auto style = LQStyle::currentStyle();
    const QImage logo = LQImageUtils::imageNamed(u"tray_logo"_s);
    QImage picture = style->isNight ? LQImageUtils::imageWithTintColor(logo, Qt::white) : logo;
    if (progress_ <= 0)
        return picture;
    const double top = side - fillHeight(progress_);
    QPainterPath water({0, double(side)});
    for (int x = 0; x <= side; ++x)
        water.lineTo(x, top - waveHeight * std::sin(radiansPerPoint * x + phase_));
    water.lineTo(side, side);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setCompositionMode(QPainter::CompositionMode_SourceAtop); // within the logo's shape
    painter.fillPath(water, style->CA0);
    return picture;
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
