#include "LocalResources.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Library/Files/ImageFolder.h"
#include "Shell/HostedPages.h"
#include "WebCache/LQWebPreloadService.h"
#include "Widgets/Image/LQImageLoader.h"
#include "platform/MainThread.h"
#include "platform/SerialQueue.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>
#include <QMimeDatabase>
#include <QPointer>
#include <QSet>

using namespace Qt::StringLiterals;

namespace {

constexpr auto packageScheme = "lqpkg"_L1;        // instead of http
constexpr auto securePackageScheme = "lqpkgs"_L1; // instead of https

QByteArray typeOf(const QString& fileName) {
    return QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension).name().toUtf8();
}

// Addresses whose package couldn't serve them: their next request is the network's.
QSet<QUrl>& networkOnce() {
    static QSet<QUrl> urls;
    return urls;
}

void servePackage(const platform::WebFileRequest& request) {
    QUrl url = request.url;
    const bool isSecure = url.scheme() == securePackageScheme;
    url.setScheme(isSecure ? u"https"_s : u"http"_s);
    if (url.port() == (isSecure ? 443 : 80))
        url.setPort(-1);
    // The request may be gone before its file is read.
    LQWebPreloadService::resourceContentForURL(url, request.job, [request, url](const auto& content) {
        if (content)
            return request.answer(content->data,
                                  content->type.isEmpty() ? typeOf(url.fileName()) : content->type);
        networkOnce().insert(url);
        request.redirect(url);
    });
}

// The page engine keeps pictures as large as they come: 20 covers of bought music took 500 MB.
QByteArray forPages(QByteArray picture) {
    QBuffer buffer(&picture);
    const QImageReader reader(&buffer);
    if (reader.format().startsWith("svg")) // it would be drawn to tell its size, with all files that it names
        return picture;
    const QSize size = reader.size();
    QBuffer smaller;
    if (std::max(size.width(), size.height()) > LQImageLoader::mostSide &&
        LQImageLoader::decoded(picture).save(&smaller, reader.format()))
        return smaller.data();
    return picture;
}

void serveCover(const platform::WebFileRequest& request) {
    // Another site's page could learn from them which songs there are.
    const QString path = HostedPages::isTrusted(request.initiator) ? ImageFolder::fileOf(request.url) : u""_s;
    platform::runInBackground([request, path, job = QPointer(request.job)] {
        QFile file(path);
        const bool isThere = !path.isEmpty() && file.open(QFile::ReadOnly);
        platform::runOnMainThread([=, content = isThere ? forPages(file.readAll()) : QByteArray()] {
            if (job && isThere)
                request.answer(content, typeOf(path));
            else if (job)
                request.redirect(LQServiceSettings::defaultPicture());
        });
    });
}

} // namespace

QUrl LQWebViewResourceFilter::replacePart(const QUrl& address) {
    QUrl url = address;
    const bool isSecure = url.scheme() == "https"_L1;
    // Redirected requests come here again.
    if ((!isSecure && url.scheme() != "http"_L1) || networkOnce().remove(url) ||
        !LQWebPreloadService::isResourceInstalled(url))
        return {};
    url.setScheme(isSecure ? securePackageScheme : packageScheme);
    if (url.port() < 0)
        url.setPort(isSecure ? 443 : 80);
    return url;
}

QList<platform::WebScheme> LQWebViewResourceFilter::schemes() {
    return {{"imgfile", -1, serveCover},
            {packageScheme.data(), 80, servePackage},
            {securePackageScheme.data(), 443, servePackage}};
}
