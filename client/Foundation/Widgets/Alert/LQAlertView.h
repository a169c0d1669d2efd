#pragma once

#include "Widgets/Base/LQView.h"

#include <QImage>
#include <functional>

class LQButton;

// What an alert's window shows: a title, a picture, a body and its buttons.
class LQAlertView : public LQPrimaryBackgroundView {
    Q_OBJECT
public:
    struct Content {
        QString title;
        QImage image;
        QString confirmTitle;
        QString cancelTitle;
        std::function<void()> confirmAction;
        std::function<void()> closeAction;
        bool showsCancelButton = false;
        bool displaysImageAheadTitle = false;
        // Neither title nor picture: the body starts near the top.
        bool fillsContentView = false;
        QSize size{440, 374};
    };

    // Takes the body over. The alert grows when the body needs more height than it has, up to the screen.
    LQAlertView(const Content& content, QWidget* body);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void closeThen(const std::function<void()>& action);
    int bodyTop() const;

    const Content content_;
    QWidget* body_;
    QWidget* titleLabel_ = nullptr;
    QWidget* imageView_ = nullptr;
    LQButton* closeButton_;
    LQButton* cancelButton_ = nullptr;
    LQButton* confirmButton_;
};
