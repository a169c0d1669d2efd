/*
 * One Plinth for the whole process is set up, replaced and dropped here, and questions about
 * addresses are passed on to it. While there is none, the answers are "not installed" and "no
 * content". Content is read on a background thread, where scripts also get their imports
 * rewritten, and is handed over on the main thread.
 */
#include "LQWebPreloadService.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Plinth.h"
#include "Reader/ScriptImports.h"
#include "platform/MainThread.h"
#include "platform/Paths.h"
#include "platform/UserDefaults.h"

#include <QCoreApplication>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

// Readers on other threads may hold it a little longer.
std::shared_ptr<Plinth>& cache() {
    static std::shared_ptr<Plinth> plinth;
    return plinth;
}

// Both lookups use this one spelling, so an address can't be written differently when its content
// is asked for.
QString textOf(const QUrl& url) {
    return url.toString(QUrl::FullyEncoded);
}

// What both ways of setting up have in common; the callers add the key or the API.
PlinthSettings clientSettings() {
    PlinthSettings settings;
    settings.rootFolder = platform::paths::clientApplicationSupport() + u"/qjzapp"_s;
    settings.preloadArchive =
        QCoreApplication::applicationDirPath() + u"/../share/pelora/preload_packageapp.zip"_s;
    settings.appVersion = QCoreApplication::applicationVersion();
    const LQServiceSettings::PackageHosts hosts = LQServiceSettings::packageHosts();
    settings.configPrefix = hosts.config + u"/biduzuvu/5/gustline/"_s;
    settings.customsPrefix = hosts.config + u"/appconfig/"_s;
    settings.zipPrefix = hosts.packages + u'/';
    settings.zipPreviewPrefix = hosts.previews + u'/';
    settings.certificate = LQServiceSettings::packageCertificate();
    return settings;
}

} // namespace

void LQWebPreloadService::setupWithAppKey(const QString& appKey) {
    PlinthSettings settings = clientSettings();
    // A key in the user defaults goes before the caller's; the argument is only the fallback.
    settings.appKey = platform::UserDefaults::standard().value(u"webCache.appKey"_s, appKey).toString();
    setup(settings);
}

void LQWebPreloadService::setupWithWexo(const QString& api) {
    PlinthSettings settings = clientSettings();
    settings.useWexoInterface = true;
    settings.wexoApi = api;
    setup(settings);
}

void LQWebPreloadService::setup(const PlinthSettings& settings) {
    // A static is initialised once, so further calls of setup() don't register the routine again.
    // Qt runs it while the application object is being destroyed, which is before the statics go.
    static const bool endsWithTheApplication = [] {
        qAddPostRoutine(tearDown);
        return true;
    }();
    Q_UNUSED(endsWithTheApplication)
    tearDown(); // two at a time would write the same files
    // The assignment alone would build the new Plinth while the old one was still held, hence the
    // reset before it.
    cache() = std::make_shared<Plinth>(settings);
}

void LQWebPreloadService::tearDown() {
    cache().reset();
}

void LQWebPreloadService::setTargetGroup(const QString& cookie) {
    ::setTargetGroup(cookie);
}

bool LQWebPreloadService::isResourceInstalled(const QUrl& url) {
    return cache() && cache()->isResourceInstalled(textOf(url));
}

bool LQWebPreloadService::isInstalling() {
    return cache() && cache()->isPreloading();
}

void LQWebPreloadService::resourceContentForURL(
    const QUrl& url, QObject* context, std::function<void(const std::optional<Content>&)> completion) {
    // The task has its own share of the Plinth, so tearDown() during a read doesn't take it away.
    // The context is held weakly and looked at only on the main thread, just before the completion
    // is called.
    platform::runInBackground(
        [plinth = cache(), url, owner = QPointer(context), completion = std::move(completion)] {
            std::optional<Content> content;
            if (auto response = plinth ? plinth->resourceContentForURL(textOf(url)) : PlinthResponse();
                response.data)
                content = {*std::move(response.data), response.header.value(u"Content-Type"_s).toUtf8()};
            // The type may be empty, so the name counts as well: "text/javascript; charset=utf-8"
            // matches by its type, "lib.mjs" without a type by its ending.
            if (content && (content->type.contains("javascript") || url.fileName().endsWith(".mjs"_L1)))
                content->data = withFullImports(content->data, url);
            platform::runOnMainThread([owner, completion, content = std::move(content)] {
                if (owner)
                    completion(content);
            });
        });
}
