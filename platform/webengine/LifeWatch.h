#pragma once

#include <QBasicTimer>
#include <QWebEnginePage>

// Ends the process of a page that has stopped answering, such as one whose script never
// ends. All pages of a site live in that process and would stand still with it.
//
// Asks only after something happened to the page: it came into sight, or its load went on.
class LifeWatch : public QObject {
public:
    explicit LifeWatch(QWebEnginePage& page); // belongs to the page

private:
    void begin();
    void ask();
    void timerEvent(QTimerEvent* event) override;

    QWebEnginePage& page_;
    QBasicTimer patience_;
    bool hasAnswered_ = false;
    bool askAgain_ = false; // it may have stopped right after its answer
    int silences_ = 0;
};
