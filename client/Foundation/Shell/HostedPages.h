#pragma once

#include <QUrl>

// Where the service's pages are: {base}/app/PeloraDesktop/H5App/{page}/index.html
namespace HostedPages {

bool contains(const QUrl& url);        // by its path, on any host
QString identifierOf(const QUrl& url); // "playlist-detail"; null for other addresses
QUrl page(const QString& identifier, const QVariantMap& parameters = {});
// The same page on the host of the environment that is selected now.
QUrl onCurrentHost(const QUrl& url);

// Whether pages of that address may run the client's own commands.
bool isTrusted(const QUrl& url);
// A host of the domain itself or below it.
bool hostBelongsTo(const QString& host, const QString& domain);

} // namespace HostedPages
