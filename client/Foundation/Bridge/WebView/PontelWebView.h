#pragma once

#include <QWidget>

class PontelWebPage;
class PontelWebView;
class QWebEngineProfile;
class QWebEngineView;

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
    PontelWebView(QWebEngineProfile& profile, PontelWebViewDelegate& delegate, QWidget* parent = nullptr);
    ~PontelWebView() override;

    QString uuid() const { return uuid_; }

    void load(const QUrl& url); // asks the delegate like any other navigation
    void loadHTMLString(const QByteArray& html, const QUrl& url);
    void reload();
    // `completion` gets what the script gave.
    void evaluateJavaScript(const QString& script, std::function<void(const QVariant&)> completion = {});

    // The document whose scripts run now.
    QUrl documentUrl() const;
    QWebEngineView& providerWebView() const { return *view_; }

signals:
    void styleRequested();
    void loadProgressed(double progress); // 0 to 1

private:
    QString uuid_;
    QWebEngineView* view_;
    std::unique_ptr<PontelWebPage> page_;
};
