#pragma once

#include <QBasicTimer>
#include <QObject>

#include <functional>

// The listener's volume, and over it a gain that softens where the sound begins
// and ends. What the listener set never shows the gain.
class PlayerVolume : public QObject {
    Q_OBJECT
public:
    // `output` is what the sound really gets, 0 to 1.
    explicit PlayerVolume(std::function<void(double volume)> output) : output_(std::move(output)) {}

    double volume() const { return mute_ ? 0 : volume_; }
    void setVolume(double volume); // 0 mutes
    bool isMute() const { return volume() <= 0; }
    void setMute(bool mute); // false: back to the volume before, or to one that can be heard

    void silence(); // at once, until the next rampUp()
    void rampUp();  // within half a second

    // Across runs. What the listener sets is also saved soon after, should the run not end in order.
    void restore();
    void save() const;

signals:
    void volumeChanged(double volume);

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    void apply();

    const std::function<void(double)> output_;
    double volume_ = 1; // also while muted
    bool mute_ = false;
    double gain_ = 1;
    double rampStart_ = 0;
    int rampStep_ = 0;
    QBasicTimer ramp_;
    QBasicTimer saving_;
};
