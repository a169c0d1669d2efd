#include "LQVisitHistoryLogger.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "PageFiles.h"
#include "Shell/HostedPages.h"

using namespace Qt::StringLiterals;

namespace {

// Nobody wants to go back into a form that is done.
bool isCreateOrEditCollectURL(const QUrl& url) {
    return url.path().endsWith("/H5App/playlist-edit/index.html"_L1);
}

} // namespace

void LQVisitHistoryLogger::logVisit(const QUrl& url) {
    const bool isForeign = url.scheme().startsWith("http"_L1) && !HostedPages::isTrusted(url);
    if (url.isEmpty() || isPageFile(url))
        return;
    if (isForeign) {
        m_isAway = true;
        emit cursorChanged();
        return;
    }
    if (!m_visits.isEmpty() && isCreateOrEditCollectURL(m_visits.last()))
        m_visits.removeLast();
    m_visits.resize(std::min(m_visits.size(), m_cursor + 1));
    m_visits << url;
    moveTo(m_visits.size() - 1);
}

std::optional<QUrl> LQVisitHistoryLogger::cursorGoBack() {
    return cursorCanGoBack() ? moveTo(m_isAway ? m_cursor : m_cursor - 1) : std::nullopt;
}

std::optional<QUrl> LQVisitHistoryLogger::cursorGoForward() {
    return cursorCanGoForward() ? moveTo(m_cursor + 1) : std::nullopt;
}

std::optional<QUrl> LQVisitHistoryLogger::moveTo(qsizetype cursor) {
    m_cursor = cursor;
    m_isAway = false;
    emit cursorChanged();
    return m_visits[m_cursor];
}
