#pragma once

#include <QWebEnginePage>

// Where a page, or a frame in it, wants to go.
struct PontelRequest {
    QString address; // as written: commands keep their capitals
    bool isMainFrame = true;
    bool isReload = false;
    bool isUserClick = false; // on a link of the page itself; no script can pretend it
};

// A page that asks before it goes anywhere.
class PontelWebPage : public QWebEnginePage {
    Q_OBJECT
public:
    explicit PontelWebPage(QWebEngineProfile& profile);

    // Gives the profile's pages their way to native code; once, before the
    // first page. Scripts belong to the profile because pages of one process
    // may inherit those of a page that has gone.
    static void installScripts(QWebEngineProfile& profile);

    // Whether to load it. Commands must not run within the call: the page that
    // asks may not survive them.
    std::function<bool(const PontelRequest& request)> shouldStartLoad;

    // Shows this content as the page of that address, without asking.
    void setDocument(const QByteArray& html, const QUrl& url);

    // The address of the document whose scripts run now. url() may already be
    // that of the next one.
    QUrl documentUrl() const { return documentUrl_; }

signals:
    void styleRequested(); // by the page's script

private:
    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override;
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel level, const QString& message, int line,
                                  const QString& source) override;
    void javaScriptAlert(const QUrl& origin, const QString& message) override;
    QStringList chooseFiles(FileSelectionMode mode, const QStringList& oldFiles,
                            const QStringList& mimeTypes) override;

    QUrl documentUrl_;
    QString clicked_; // the link that the user follows now
    bool settingDocument_ = false;
};
