#include "SearchQuery.h"

#include "Base/Environment/LQServiceSettings.h"

#include <QStringList>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// Characters that would end the value at some reader ("&", "+", ...) are escaped too.
QString escaped(const QString& text) {
    return QString::fromLatin1(QUrl::toPercentEncoding(text, "!*'()/:@$,"));
}

// Search is always the released service's, whatever else is being tried out.
QString base() {
    const QUrl development = LQServiceSettings::developmentService();
    return development.isEmpty() ? u"https://"_s + LQServiceSettings::webHost : development.toString();
}

} // namespace

namespace SearchQuery {

bool isAddress(const QString& query, Origin origin) {
    QStringList schemes{u"pelora"_s, u"http"_s, u"https"_s};
    if (origin == Origin::Typed)
        schemes << u"lqcommand"_s << u"debug"_s;
    const qsizetype end = query.indexOf("://"_L1);
    return end > 0 && schemes.contains(query.left(end), Qt::CaseInsensitive);
}

QString resultsPage(const QString& query, const QString& tab) {
    const QString page = base() + u"/app/PeloraDesktop/H5App/search/index.html?query="_s + escaped(query);
    return tab.isEmpty() ? page : page + u"&tab="_s + escaped(tab);
}

QString link(const QString& query) {
    return u"pelora://search?query="_s + escaped(query);
}

} // namespace SearchQuery
