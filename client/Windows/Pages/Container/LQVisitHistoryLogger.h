#pragma once

#include <QList>
#include <QObject>
#include <QUrl>

// The pages behind the buttons for back and forward. Other sites' pages aren't
// among them: from there the way back leads to the page that the user left for them.
class LQVisitHistoryLogger : public QObject {
    Q_OBJECT
public:
    // Keeps pages of the service and "lqcommand" addresses; ends what lay ahead.
    void logVisit(const QUrl& url);

    std::optional<QUrl> cursorGoBack();
    std::optional<QUrl> cursorGoForward();
    bool cursorCanGoBack() const { return cursor_ > (isAway_ ? -1 : 0); }
    bool cursorCanGoForward() const { return !isAway_ && cursor_ + 1 < visits_.size(); }

    const QList<QUrl>& logArray() const { return visits_; }
    qsizetype cursor() const { return cursor_; } // -1: no visits

signals:
    void cursorChanged();

private:
    std::optional<QUrl> moveTo(qsizetype cursor);

    QList<QUrl> visits_;
    qsizetype cursor_ = -1;
    bool isAway_ = false; // on a page of another site
};
