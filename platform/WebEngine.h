#pragma once

#include <QColor>
#include <QList>
#include <QUrl>

#include <functional>
#include <memory>

class QNetworkCookie;
class QObject;
class QPoint;
class QWidget;

// The engine that shows hosted pages. It is larger than all the rest of the
// client, so it stands in a library of its own, which comes with the first page.
// Main thread only.
namespace platform {

// A file that pages ask for by one of the client's own schemes.
struct WebFileRequest {
    QUrl url;
    QUrl initiator; // scheme, host and port of the page that asks; empty when it isn't known
    QObject* job;   // may end before it is answered; the two below then mustn't be called
    std::function<void(const QByteArray& content, const QByteArray& type)> answer;
    std::function<void(const QUrl& url)> redirect;
};

struct WebScheme {
    QByteArray name;
    int defaultPort = -1; // without one its addresses have no host, only a path
    std::function<void(const WebFileRequest& request)> serve;
};

struct WebEngineOptions {
    QString storagePath;
    QString cachePath;
    QString userAgentSuffix;
    QString acceptLanguage;
    QList<WebScheme> schemes;
    // Where to get a part of a page from instead; an empty address: nowhere else.
    // Not asked about what needs its own address, such as frames, nor about requests
    // that send something.
    std::function<QUrl(const QUrl& url)> replacePart;
    std::function<void(const QNetworkCookie& cookie)> cookieAdded;
};

struct WebScript {
    QString name; // replaces the one that has it
    QString source;
    bool atCreation = true;  // of the document, before the page's own scripts; otherwise once it's parsed
    bool inPageWorld = true; // or out of the page's reach
    bool inFrames = true;
};

// A text field of a page, and what its edit menu can do.
struct WebTextField {
    bool canUndo, canRedo, hasSelection, canCopy, hasText;
};

// What a page wants to know or to do. The calls come from within the engine.
class WebPageDelegate {
public:
    enum Navigation { LinkActivated, FormSubmitted, BackOrForward, Reload, OtherNavigation };
    // Died: the page's process has ended, and its document with it; reload() brings it back.
    enum Loading { Started, Succeeded, Failed, Stopped, Died };

    virtual ~WebPageDelegate() = default;
    virtual bool mayNavigate(const QUrl& url, Navigation kind, bool isMainFrame) = 0;
    virtual void windowRequested(const QUrl& url, bool byUser) = 0;
    virtual void consoleMessage(const QString& message, int line, const QString& source) = 0;
    virtual void alertRequested(const QString& message) = 0;
    virtual QStringList chooseFiles() = 0;
    // By a right click; from the event loop, so a menu may run within the call.
    virtual void editMenuRequested(const WebTextField& field, const QPoint& globalPosition) = 0;
    virtual void loadChanged(Loading state) = 0;
    virtual void progressed(int percent) = 0;
};

class WebPage {
public:
    virtual ~WebPage() = default; // its view, too
    virtual QWidget& view() = 0;
    virtual void load(const QUrl& url) = 0;
    virtual void setContent(const QByteArray& data, const QString& type, const QUrl& url) = 0;
    virtual void reload() = 0;
    virtual void stop() = 0;
    virtual void goBack() = 0; // by its own history
    virtual void goForward() = 0;
    virtual bool canGoBack() const = 0;
    virtual bool canGoForward() const = 0;
    virtual bool isLoading() const = 0;
    // `completion` may be empty.
    virtual void run(const QString& script, const std::function<void(const QVariant&)>& completion) = 0;
    virtual void setBackgroundColor(const QColor& color) = 0;
    // In the text field that has the keyboard.
    virtual void undo() = 0;
    virtual void redo() = 0;
    virtual void cut() = 0;
    virtual void copy() = 0;
    virtual void paste() = 0;
    virtual void removeSelection() = 0;
    virtual void selectAll() = 0;
};

class WebEngine {
public:
    // Before the application object exists.
    static void prepare();
    // Ends the program when the library is missing, which the client can't do
    // without. Ends before the application object; its pages end before it.
    static std::unique_ptr<WebEngine> load(const WebEngineOptions& options);

    virtual ~WebEngine() = default;
    virtual void setScript(const WebScript& script) = 0;
    // The delegate outlives the page.
    virtual std::unique_ptr<WebPage> makePage(WebPageDelegate& delegate, QWidget* parent) = 0;
    // A page to read, which can't leave the web.
    virtual QWidget* makePlainView(const QUrl& url) = 0;
};

} // namespace platform
