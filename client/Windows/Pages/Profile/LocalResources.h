#pragma once

#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineUrlSchemeHandler>

// Sends a page's requests for what an installed package holds to the scheme
// below: scripts, styles, pictures and fetched data; pages themselves are
// placed by their container.
class LQWebViewResourceFilter : public QWebEngineUrlRequestInterceptor {
    Q_OBJECT
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
    void interceptRequest(QWebEngineUrlRequestInfo& request) override;
};

class PackageSchemeHandler : public QWebEngineUrlSchemeHandler {
    Q_OBJECT
public:
    static constexpr char scheme[] = "lqpkg";        // instead of http
    static constexpr char secureScheme[] = "lqpkgs"; // instead of https

    using QWebEngineUrlSchemeHandler::QWebEngineUrlSchemeHandler;
    void requestStarted(QWebEngineUrlRequestJob* request) override;
};

// Covers of the user's own songs: imgfile:///path, inside the image folder
// only. For everything else pages see the default picture.
class ImageFileSchemeHandler : public QWebEngineUrlSchemeHandler {
    Q_OBJECT
public:
    static constexpr char scheme[] = "imgfile";

    using QWebEngineUrlSchemeHandler::QWebEngineUrlSchemeHandler;
    void requestStarted(QWebEngineUrlRequestJob* request) override;
};
