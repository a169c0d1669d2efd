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
    bool cursorCanGoBack() const { return m_cursor > (m_isAway ? -1 : 0); }
    bool cursorCanGoForward() const { return !m_isAway && m_cursor + 1 < m_visits.size(); }

    const QList<QUrl>& logArray() const { return m_visits; }
    qsizetype cursor() const { return m_cursor; } // -1: no visits

signals:
    void cursorChanged();

private:
    std::optional<QUrl> moveTo(qsizetype cursor);

    QList<QUrl> m_visits;
    qsizetype m_cursor = -1;
    bool m_isAway = false; // on a page of another site
};
