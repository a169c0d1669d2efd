#include "LifeWatch.h"

#include <QPointer>

#include <csignal>

namespace {

constexpr int patience = 4000;

// Asked anew each time: an answer can get lost when one document follows another, and after
// the machine has slept the first silence means nothing. A page may be busy for 15 s.
constexpr int mostSilences = 4;

} // namespace

LifeWatch::LifeWatch(QWebEnginePage& page) : QObject(&page), page_(page) {
    connect(&page, &QWebEnginePage::loadProgress, this, &LifeWatch::begin);
    connect(&page, &QWebEnginePage::visibleChanged, this, [this](bool isVisible) {
        if (isVisible)
            begin();
    });
}

void LifeWatch::begin() {
    askAgain_ = true;
    if (patience_.isActive())
        return;
    silences_ = 0;
    ask();
}

void LifeWatch::ask() {
    hasAnswered_ = false;
    patience_.start(patience, this);
    page_.runJavaScript(QStringLiteral("0"), [self = QPointer(this)](const QVariant&) {
        if (self)
            self->hasAnswered_ = true;
    });
}

void LifeWatch::timerEvent(QTimerEvent*) {
    silences_ = hasAnswered_ ? 0 : silences_ + 1;
    const qint64 process = page_.renderProcessPid();
    if (silences_ == mostSilences && process > 0)
        kill(pid_t(process), SIGKILL); // which the page hears of as of any other death
    if (silences_ < mostSilences && (!hasAnswered_ || std::exchange(askAgain_, false)))
        ask();
    else
        patience_.stop();
}
