#include "LocalResources.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Library/Files/ImageFolder.h"
#include "WebCache/LQWebPreloadService.h"

#include <QBuffer>
#include <QFile>
#include <QMimeDatabase>
#include <QSet>
#include <QWebEngineUrlRequestInfo>
#include <QWebEngineUrlRequestJob>

using namespace Qt::StringLiterals;

namespace {

void answer(QWebEngineUrlRequestJob& request, const QByteArray& content, const QByteArray& type) {
    auto* const body = new QBuffer(&request);
    body->setData(content);
    body->open(QIODevice::ReadOnly);
    request.reply(type, body);
}

QByteArray typeOf(const QString& fileName) {
    return QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension).name().toUtf8();
}

// Addresses whose package couldn't serve them: their next request is the network's.
QSet<QUrl>& networkOnce() {
    static QSet<QUrl> urls;
    return urls;
}

// What the engine takes from the page's own origin alone, or what has an origin by its address.
bool needsItsAddress(const QWebEngineUrlRequestInfo& request) {
    switch (request.resourceType()) {
    case QWebEngineUrlRequestInfo::ResourceTypeMainFrame:
    case QWebEngineUrlRequestInfo::ResourceTypeSubFrame:
    case QWebEngineUrlRequestInfo::ResourceTypeWorker:
    case QWebEngineUrlRequestInfo::ResourceTypeSharedWorker:
    case QWebEngineUrlRequestInfo::ResourceTypeServiceWorker:
        return true;
    case QWebEngineUrlRequestInfo::ResourceTypeImage:
        return request.requestUrl().hasFragment(); // one symbol of a drawing: <use href="icons.svg#play">
    default:
        return false;
    }
}

} // namespace

void LQWebViewResourceFilter::interceptRequest(QWebEngineUrlRequestInfo& request) {
    QUrl url = request.requestUrl();
    const bool isSecure = url.scheme() == "https"_L1;
    // Redirected requests come here again.
    if ((!isSecure && url.scheme() != "http"_L1) || needsItsAddress(request) ||
        request.requestMethod() != "GET" || networkOnce().remove(url) ||
        !LQWebPreloadService::isResourceInstalled(url))
        return;
    url.setScheme(
        QLatin1String(isSecure ? PackageSchemeHandler::secureScheme : PackageSchemeHandler::scheme));
    if (url.port() < 0)
        url.setPort(isSecure ? 443 : 80);
    request.redirect(url);
}

void PackageSchemeHandler::requestStarted(QWebEngineUrlRequestJob* request) {
    QUrl url = request->requestUrl();
    const bool isSecure = url.scheme() == QLatin1String(secureScheme);
    url.setScheme(QLatin1String(isSecure ? "https" : "http"));
    if (url.port() == (isSecure ? 443 : 80))
        url.setPort(-1);
    // The request may be gone before its file is read.
    LQWebPreloadService::resourceContentForURL(url, request, [request, url](const auto& content) {
        if (content)
            return answer(*request, content->data,
                          content->type.isEmpty() ? typeOf(url.fileName()) : content->type);
        networkOnce().insert(url);
        request->redirect(url);
    });
}

void ImageFileSchemeHandler::requestStarted(QWebEngineUrlRequestJob* request) {
    QFile file(ImageFolder::fileOf(request->requestUrl()));
    if (!file.fileName().isEmpty() && file.open(QFile::ReadOnly))
        answer(*request, file.readAll(), typeOf(file.fileName()));
    else
        request->redirect(LQServiceSettings::defaultPicture());
}
