#pragma once

#include <QBasicTimer>
#include <QObject>

class PlayBar;
class RemoteCommands;

// Keeps the play bar and the desktop's controls in step with the player.
class PlayBarBinding : public QObject {
    Q_OBJECT
public:
    PlayBarBinding(PlayBar& bar, RemoteCommands& remote, QObject* parent = nullptr);

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    void update();
    void showProgress();

    PlayBar& bar_;
    RemoteCommands& remote_;
    QBasicTimer clock_; // runs while something plays
};
