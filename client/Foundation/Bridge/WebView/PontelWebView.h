#pragma once

#include "platform/WebEngine.h"

#include <QWidget>

class PontelWebView;
class PontelWebPage;
struct PontelRequest;

// Decides where a page may go. Must not run commands within the call.
class PontelWebViewDelegate {
public:
    virtual ~PontelWebViewDelegate() = default;
    virtual bool shouldStartLoad(PontelWebView& view, const PontelRequest& request) = 0;
};

// The view in which every hosted page lives. Page commands and events find it
// by its identifier.
class PontelWebView : public QWidget {
    Q_OBJECT
public:
    // The delegate outlives the view.
    PontelWebView(platform::WebEngine& engine, PontelWebViewDelegate& delegate, QWidget* parent = nullptr);
    ~PontelWebView() override;

    QString uuid() const { return uuid_; }

    void load(const QUrl& url); // asks the delegate like any other navigation
    void loadHTMLString(const QByteArray& html, const QUrl& url); // nothing when it's blank
    // Of a MIME type, which may name its encoding: "text/html;charset=UTF-8".
    void loadData(const QByteArray& data, const QString& type, const QUrl& url);
    void reload();
    void stopLoading();
    void goBack(); // by the view's own history
    void goForward();
    bool canGoBack() const;
    bool canGoForward() const;
    bool isLoading() const;
    // Where the page, or a frame in it, wanted to go last, allowed or not.
    QString request() const { return request_; }
    // `completion` gets what the script gave.
    void evaluateJavaScript(const QString& script, std::function<void(const QVariant&)> completion = {});
    // For the page's bridge object: other sites' pages hear nothing.
    void tellPage(const QString& script);

    // The document whose scripts run now.
    QUrl documentUrl() const;
    int documentNumber() const { return documentNumber_; } // another one for each document
    QWidget& providerWebView() const;
    void setBackgroundColor(const QColor& color);

signals:
    void documentChanged();
    void styleRequested();
    void loadingChanged(platform::WebPageDelegate::Loading state);
    void loadProgressed(double progress); // 0 to 1

protected:
    bool event(QEvent* event) override;

private:
    QString uuid_;
    QString request_;
    int documentNumber_ = 0;
    std::unique_ptr<PontelWebPage> page_;
};
