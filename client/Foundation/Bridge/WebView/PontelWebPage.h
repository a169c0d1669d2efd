#pragma once

#include "platform/WebEngine.h"

#include <QObject>

// Where a page, or a frame in it, wants to go.
struct PontelRequest {
    QString address; // as written: commands keep their capitals
    bool isMainFrame = true;
    platform::WebPageDelegate::Navigation navigation = platform::WebPageDelegate::OtherNavigation;
    bool isUserClick = false; // on a link of the page itself; no script can pretend it
};

// A page that asks before it goes anywhere.
class PontelWebPage : public QObject, private platform::WebPageDelegate {
    Q_OBJECT
public:
    PontelWebPage(platform::WebEngine& engine, QWidget* parent);

    // Gives the engine's pages their way to native code; once, before the
    // first page. Scripts belong to the engine because pages of one process
    // may inherit those of a page that has gone.
    static void installScripts(platform::WebEngine& engine);

    // Whether to load it. Commands must not run within the call: the page that
    // asks may not survive them.
    std::function<bool(const PontelRequest& request)> shouldStartLoad;

    platform::WebPage& page() const { return *page_; }

    // Shows this content as the page of that address, without asking.
    void setDocument(const QByteArray& data, const QString& type, const QUrl& url);

    // The address of the document whose scripts run now, while the next one of the
    // service may be on its way. Another site's counts from when it is asked for.
    QUrl documentUrl() const { return documentUrl_; }

    // Whether the keyboard is on something in the page that Space presses.
    bool isOnButton() const { return isOnButton_; }

signals:
    void documentChanged();
    void styleRequested(); // by the page's script
    void loadingChanged(platform::WebPageDelegate::Loading state);
    void loadProgressed(double progress); // 0 to 1

private:
    bool mayNavigate(const QUrl& url, Navigation kind, bool isMainFrame) override;
    void windowRequested(const QUrl& url, bool byUser) override;
    void consoleMessage(const QString& message, int line, const QString& source) override;
    void alertRequested(const QString& message) override;
    QStringList chooseFiles() override;
    void editMenuRequested(const platform::WebTextField& field, const QPoint& globalPosition) override;
    void loadChanged(Loading state) override;
    void progressed(int percent) override { emit loadProgressed(percent / 100.0); }

    void willLoad(const QUrl& url, bool isMainFrame);
    void askWhetherItStayed();

    QUrl documentUrl_;
    // Another site's page was asked for, and the service's may still be on show.
    bool mayHaveStayed_ = false;
    int asked_ = 0;   // pages so far
    QString clicked_; // the link that the user follows now
    bool settingDocument_ = false;
    bool isOnButton_ = false;
    std::unique_ptr<platform::WebPage> page_; // ends before what it tells
};
