/*
 * Wraps a browser view and the page in it behind the program's own interface. Commands go to the
 * page of the moment, not to one fixed for good: when the process behind it dies, a new page takes
 * its place in the same view, with no address and no history yet. The old address is kept aside so
 * that a reload can still bring it back.
 */
#pragma once

#include "platform/WebEngine.h"

#include <QPointer>
#include <QWebEngineHistory>
#include <QWebEnginePage>
#include <QWebEngineView>

// A page whose scripts can't hold the user with dialogs.
class QuietPage : public QWebEnginePage {
public:
    using QWebEnginePage::QWebEnginePage;

protected:
    void javaScriptAlert(const QUrl&, const QString&) override {}
    // True only for the text with which the engine asks whether the page may be left; other
    // questions get a no at once.
    bool javaScriptConfirm(const QUrl&, const QString& message) override;
    bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override { return false; }
};

class Page : public platform::WebPage {
public:
    Page(QWebEngineProfile& profile, platform::WebPageDelegate& delegate, QWidget* parent);
    ~Page() override;

    // Valid only as long as the parent widget hasn't deleted the view.
    QWidget& view() override { return *view_; }
    void load(const QUrl& url) override { page_->load(url); }
    void setContent(const QByteArray& data, const QString& type, const QUrl& url) override {
        page_->setContent(data, type, url);
    }
    void reload() override;
    void stop() override { page_->triggerAction(QWebEnginePage::Stop); }
    void goBack() override { page_->triggerAction(QWebEnginePage::Back); }
    void goForward() override { page_->triggerAction(QWebEnginePage::Forward); }
    bool canGoBack() const override { return page_->history()->canGoBack(); }
    bool canGoForward() const override { return page_->history()->canGoForward(); }
    bool isLoading() const override { return page_->isLoading(); }
    void run(const QString& script, const std::function<void(const QVariant&)>& completion) override;
    void setBackgroundColor(const QColor& color) override;
    void undo() override { page_->triggerAction(QWebEnginePage::Undo); }
    void redo() override { page_->triggerAction(QWebEnginePage::Redo); }
    void cut() override { page_->triggerAction(QWebEnginePage::Cut); }
    void copy() override { page_->triggerAction(QWebEnginePage::Copy); }
    void paste() override { page_->triggerAction(QWebEnginePage::Paste); }
    // Without a completion run() takes the call that brings no result back.
    void removeSelection() override { run(QStringLiteral("document.execCommand('delete')"), {}); }
    void selectAll() override { page_->triggerAction(QWebEnginePage::SelectAll); }

private:
    void makePage();
    void openEditMenu(const QPoint& place);
    void replaceDeadPage();
    void showBackground();
    void comeToRest();

    QWebEngineProfile& profile_;
    platform::WebPageDelegate& delegate_;
    // Kept here because each new page begins with a colour of its own and has to be given this
    // one.
    QColor background_ = Qt::white;
    QUrl lost_; // what a page showed whose process died
    std::unique_ptr<QWebEnginePage> page_;
    QPointer<QWebEngineView> view_; // its parent may delete it first
};
