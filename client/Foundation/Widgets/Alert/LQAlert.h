#pragma once

#include <QString>
#include <QUrl>
#include <functional>

class QWidget;

// Messages that the whole application waits for: each call returns after the
// alert has closed. Actions run when the alert is gone and before that.
class LQAlert {
public:
    using Action = std::function<void()>;

    // A refusal or a warning. With an action there is a button to cancel as well.
    static void showTips(const QString& message, const QString& title, const QString& confirmTitle,
                         const Action& confirmAction);
    static void showTips(const QString& message, const QString& confirmTitle, const Action& confirmAction);
    static void showTips(const QString& message);
    // Confirming follows the href, if there is one.
    static void showTipsWithHref(const QString& message, const QString& confirmTitle,
                                 const QString& confirmHref);

    // Something new. Cancelling and closing run the close action.
    static void showNews(const QString& message, const QString& title, const QString& cancelTitle,
                         const QString& confirmTitle, const Action& confirmAction, const Action& closeAction);

    // A line of text to give, beginning with this one.
    static void askText(const QString& title, const QString& text, const QString& confirmTitle,
                        const std::function<void(const QString& text)>& confirmAction);

    // One page to read, such as the terms of use.
    static void showWebContentWithURL(const QUrl& url);
    // Makes the view for that page. The module that owns the page engine
    // registers itself, so that nobody else has to load it.
    static void registerWebViewFactory(std::function<QWidget*(const QUrl& url)> factory);
};
