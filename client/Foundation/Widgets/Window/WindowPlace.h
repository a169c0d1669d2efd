#pragma once

#include <QTimer>
#include <QWidget>

// Keeps a window where the listener has put it. When its screen changes or goes, all of it moves to the
// nearest place that has room, and returns once that is over. Closed, it comes up again there.
class WindowPlace : public QObject {
public:
    explicit WindowPlace(QWidget* window); // whose least size gives way to a small screen, too

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void changedState(bool byDesktop, Qt::WindowStates before);
    void awaitStillness();
    void standsStill();
    void remember();
    void comeBack();
    void chooseLeastSize();
    bool fillsScreen() const;
    QRect nearest() const; // to the chosen place

    QWidget* const window_;
    const QSize leastSize_;
    QRect chosen_;              // by the listener
    QRect chosenScreen_;        // as it was then
    QRect given_;               // as much of that as there was room for, where the desktop has put it
    QSize filled_;              // its size when it last stood still, if it filled the screen
    bool comesUp_ = false;      // until then it isn't the listener who moves it
    bool wasMaximized_ = false; // before it filled the screen
    enum { Listener, Desktop, Ourselves } mover_ = Listener;
    QTimer stillness_;
};
