#include "Page.h"

#include <QBuffer>
#include <QNetworkCookie>
#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInfo>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>
#include <QWebEngineUrlSchemeHandler>

using namespace Qt::StringLiterals;

namespace {

using platform::WebScheme;

void registerScheme(const WebScheme& scheme) {
    QWebEngineUrlScheme known(scheme.name);
    known.setFlags(QWebEngineUrlScheme::SecureScheme | QWebEngineUrlScheme::CorsEnabled);
    if (scheme.defaultPort < 0) {
        known.setSyntax(QWebEngineUrlScheme::Syntax::Path);
    } else {
        known.setSyntax(QWebEngineUrlScheme::Syntax::HostAndPort);
        known.setDefaultPort(scheme.defaultPort);
        known.setFlags(known.flags() | QWebEngineUrlScheme::ContentSecurityPolicyIgnored);
    }
    QWebEngineUrlScheme::registerScheme(known);
}

class SchemeHandler : public QWebEngineUrlSchemeHandler {
public:
    SchemeHandler(const WebScheme& scheme, QObject* parent)
        : QWebEngineUrlSchemeHandler(parent), serve_(scheme.serve) {}

private:
    void requestStarted(QWebEngineUrlRequestJob* job) override {
        serve_({job->requestUrl(), job->initiator(), job,
                [job](const QByteArray& content, const QByteArray& type) {
                    auto* const body = new QBuffer(job);
                    body->setData(content);
                    body->open(QIODevice::ReadOnly);
                    job->reply(type, body);
                },
                [job](const QUrl& url) { job->redirect(url); }});
    }

    const std::function<void(const platform::WebFileRequest&)> serve_;
};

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

class PartInterceptor : public QWebEngineUrlRequestInterceptor {
public:
    PartInterceptor(std::function<QUrl(const QUrl&)> replace, QObject* parent)
        : QWebEngineUrlRequestInterceptor(parent), replace_(std::move(replace)) {}

private:
    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        if (needsItsAddress(request) || request.requestMethod() != "GET")
            return;
        if (const QUrl url = replace_(request.requestUrl()); !url.isEmpty())
            request.redirect(url);
    }

    const std::function<QUrl(const QUrl&)> replace_;
};

class Engine : public platform::WebEngine {
public:
    explicit Engine(const platform::WebEngineOptions& options) : profile_(u"Pelora"_s) {
        profile_.setPersistentStoragePath(options.storagePath);
        profile_.setCachePath(options.cachePath);
        profile_.setHttpUserAgent(profile_.httpUserAgent() + options.userAgentSuffix);
        profile_.setHttpAcceptLanguage(options.acceptLanguage);
        profile_.setUrlRequestInterceptor(new PartInterceptor(options.replacePart, &profile_));
        for (const WebScheme& scheme : options.schemes)
            profile_.installUrlSchemeHandler(scheme.name, new SchemeHandler(scheme, &profile_));
        QObject::connect(profile_.cookieStore(), &QWebEngineCookieStore::cookieAdded, &profile_,
                         options.cookieAdded);
    }

    void setScript(const platform::WebScript& script) override {
        QWebEngineScriptCollection& scripts = *profile_.scripts();
        for (const QWebEngineScript& old : scripts.find(script.name))
            scripts.remove(old);
        QWebEngineScript fresh;
        fresh.setName(script.name);
        fresh.setSourceCode(script.source);
        fresh.setInjectionPoint(script.atCreation ? QWebEngineScript::DocumentCreation
                                                  : QWebEngineScript::DocumentReady);
        fresh.setWorldId(script.inPageWorld ? QWebEngineScript::MainWorld
                                            : QWebEngineScript::ApplicationWorld);
        fresh.setRunsOnSubFrames(script.inFrames);
        scripts.insert(fresh);
    }

    std::unique_ptr<platform::WebPage> makePage(platform::WebPageDelegate& delegate,
                                                QWidget* parent) override {
        return std::make_unique<Page>(profile_, delegate, parent);
    }

    QWidget* makePlainView(const QUrl& url) override {
        auto* const view = new QWebEngineView;
        auto* const page = new QuietPage(&profile_, view);
        page->settings()->setUnknownUrlSchemePolicy(QWebEngineSettings::DisallowUnknownUrlSchemes);
        view->setPage(page);
        view->setContextMenuPolicy(Qt::NoContextMenu); // it would be the engine's own, in English
        view->load(url);
        return view;
    }

private:
    QWebEngineProfile profile_;
};

} // namespace

// The library's one door, for WebEngine::load().
extern "C" Q_DECL_EXPORT platform::WebEngine* peloraWebEngine(const platform::WebEngineOptions& options) {
    for (const WebScheme& scheme : options.schemes) // before there is any profile
        registerScheme(scheme);
    return new Engine(options);
}
