#pragma once

#include "tonvale/KWMediaPlayerProxy.h"

#include <QStringList>
#include <QTimer>
#include <QWidget>

class QLabel;
class QPushButton;
class QSlider;

// Plays files that are dropped on it or handed to it, one after the other.
class PlainWindow : public QWidget {
    Q_OBJECT
public:
    PlainWindow();
    ~PlainWindow() override;

    void play(const QStringList& files);

private:
    struct Events;

    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void playNext();
    void playOrPause();
    void handle(const tonvale::KWMsgObject& event);
    void showState();
    void showPosition();

    QLabel* m_title;
    QLabel* m_state;
    QLabel* m_time;
    QPushButton* m_button;
    QSlider* m_slider;
    QTimer m_clock; // runs while something plays
    QStringList m_waiting;
    std::shared_ptr<Events> m_events;
    tonvale::KWMediaPlayerProxy m_player;
};
