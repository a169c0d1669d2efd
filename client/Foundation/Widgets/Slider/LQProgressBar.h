#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QBasicTimer>
#include <QElapsedTimer>

// Posted at each start() and pause().
inline const QString LQProgressBarDidStartProgressAnimation =
    QStringLiteral("LQProgressBarDidStartProgressAnimation");
inline const QString LQProgressBarDidPauseProgressAnimation =
    QStringLiteral("LQProgressBarDidPauseProgressAnimation");

// A thin line of playback progress. Between two updates it moves on by itself,
// in the song's own time, while it is started.
class LQProgressBar : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    // A fill from one colour to another, or in one colour without the second;
    // the fill ends `tailPadding` before the right end.
    explicit LQProgressBar(int tailPadding = 0, const QColor& startColor = Qt::white,
                           const QColor& endColor = QColor(0xFF410F), QWidget* parent = nullptr);

    // 0 to 1.
    double progress() const { return shown_; }
    // A new song: where it stands and how long it is, in seconds. Without a
    // length the bar stays empty.
    void update(double progress, double duration);
    // A new position in the same song.
    void update(double progress);
    using QWidget::update;
    double duration() const { return seconds_; }

    void start();
    void pause();

    // What lies under the line. Until one is set the style's, from the first start() on.
    void setBackgroundColor(const QColor& color);

    QSize sizeHint() const override;
    void viewDidChangeStyle() override { update(); }

signals:
    void progressChanged(double progress);

protected:
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void moveTo(double progress);

    int tailPadding_;
    QColor startColor_;
    QColor endColor_;
    QColor background_;
    double shown_ = 0;
    double seconds_ = 0;
    bool startedOnce_ = false;
    QBasicTimer tick_;
    QElapsedTimer sinceTick_;
};
