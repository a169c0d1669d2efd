#include "LocalResources.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Library/Files/ImageFolder.h"
#include "Neighbours/Neighbours.h"

#include <QBuffer>
#include <QFile>
#include <QMimeDatabase>
#include <QWebEngineUrlRequestInfo>
#include <QWebEngineUrlRequestJob>

using namespace Qt::StringLiterals;

namespace {

void answer(QWebEngineUrlRequestJob& request, const QByteArray& content, const QString& fileName) {
    auto* const body = new QBuffer(&request);
    body->setData(content);
    body->open(QIODevice::ReadOnly);
    request.reply(QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension).name().toUtf8(),
                  body);
}

} // namespace

void LQWebViewResourceFilter::interceptRequest(QWebEngineUrlRequestInfo& request) {
    QUrl url = request.requestUrl();
    const bool isSecure = url.scheme() == "https"_L1;
    const bool isPage = request.resourceType() == QWebEngineUrlRequestInfo::ResourceTypeMainFrame;
    // Redirected requests come here again.
    if ((!isSecure && url.scheme() != "http"_L1) || isPage || request.requestMethod() != "GET" ||
        !Neighbours::all().packages->isResourceInstalled(url))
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
    if (const auto content = Neighbours::all().packages->resourceContentForURL(url))
        answer(*request, *content, url.fileName());
    else
        request->fail(QWebEngineUrlRequestJob::UrlNotFound);
}

void ImageFileSchemeHandler::requestStarted(QWebEngineUrlRequestJob* request) {
    QFile file(ImageFolder::fileOf(request->requestUrl()));
    if (!file.fileName().isEmpty() && file.open(QFile::ReadOnly))
        answer(*request, file.readAll(), file.fileName());
    else
        request->redirect(LQServiceSettings::defaultPicture());
}
