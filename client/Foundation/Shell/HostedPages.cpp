/*
 * Recognises the service's pages by their path, and builds or moves their addresses.
 * identifierOf() and onCurrentHost() rest on contains(), while isTrusted() looks at scheme and
 * host and leaves the path aside. The base address is asked for anew in each call that needs it,
 * so nothing here has to be told when the environment changes.
 */
#include "HostedPages.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Base/Utils/LQURLUtils.h"

using namespace Qt::StringLiterals;

namespace HostedPages {

namespace {

const QString folder = u"/app/PeloraDesktop/H5App/"_s;

}

bool contains(const QUrl& url) {
    return url.path().startsWith(folder);
}

QString identifierOf(const QUrl& url) {
    // "/app/PeloraDesktop/H5App/playlist-detail/index.html" leaves "playlist-detail/index.html",
    // which gives "playlist-detail". A rest without a slash gives null.
    const QString rest = contains(url) ? url.path().mid(folder.size()) : QString();
    return rest.contains(u'/') ? rest.section(u'/', 0, 0) : QString();
}

QUrl page(const QString& identifier, const QVariantMap& parameters) {
    QUrl url = LQEnvironment::environment().webBaseURL();
    url.setPath(folder + identifier + "/index.html"_L1);
    return LQURLUtils::remakeURL(url, parameters);
}

QUrl onCurrentHost(const QUrl& url) {
    if (!contains(url))
        return url;
    const QUrl base = LQEnvironment::environment().webBaseURL();
    QUrl moved = url;
    // Path, query and fragment stay. A base without a port reports -1, which also clears the old
    // port.
    moved.setScheme(base.scheme());
    moved.setHost(base.host());
    moved.setPort(base.port());
    return moved;
}

bool isTrusted(const QUrl& url) {
    if (url.scheme() != "https"_L1 && url.scheme() != "http"_L1)
        return false;
    const QUrl base = LQEnvironment::environment().webBaseURL();
    // What comes unencrypted may be anybody's, whatever host it names.
    if (base.scheme() == "https"_L1 && url.scheme() != "https"_L1)
        return false;
    return url.host() == base.host() || hostBelongsTo(url.host(), LQServiceSettings::webDomain);
}

bool hostBelongsTo(const QString& host, const QString& domain) {
    // The dot keeps "notexample.org" out of "example.org", while "a.example.org" belongs to it.
    return host == domain || host.endsWith(u'.' + domain);
}

} // namespace HostedPages
