#pragma once

#include <QBasicTimer>
#include <QObject>

class PlayBar;

// Keeps the play bar in step with the player.
class PlayBarBinding : public QObject {
    Q_OBJECT
public:
    explicit PlayBarBinding(PlayBar& bar, QObject* parent = nullptr);

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    void update();
    void showProgress();

    PlayBar& bar_;
    QBasicTimer clock_; // runs while something plays
};
