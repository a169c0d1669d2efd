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
        isAway_ = true;
        emit cursorChanged();
        return;
    }
    if (!visits_.isEmpty() && isCreateOrEditCollectURL(visits_.last()))
        visits_.removeLast();
    visits_.resize(std::min(visits_.size(), cursor_ + 1));
    visits_ << url;
    moveTo(visits_.size() - 1);
}

std::optional<QUrl> LQVisitHistoryLogger::cursorGoBack() {
    return cursorCanGoBack() ? moveTo(isAway_ ? cursor_ : cursor_ - 1) : std::nullopt;
}

std::optional<QUrl> LQVisitHistoryLogger::cursorGoForward() {
    return cursorCanGoForward() ? moveTo(cursor_ + 1) : std::nullopt;
}

std::optional<QUrl> LQVisitHistoryLogger::moveTo(qsizetype cursor) {
    cursor_ = cursor;
    isAway_ = false;
    emit cursorChanged();
    return visits_[cursor_];
}
