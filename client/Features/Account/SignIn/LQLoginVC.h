#pragma once

#include <QWidget>

class LQButton;
class LQQRCodeLoginVC;
class QStackedWidget;

// What the sign-in window shows: a code to scan at first, then account and
// password, a code by text message, or the way to a new account. Keeps what was
// typed from one opening to the next, but no password.
class LQLoginVC : public QWidget {
    Q_OBJECT
public:
    LQLoginVC();

    QSize sizeHint() const override { return {360, 420}; }

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QWidget* makeSignInSide();
    QWidget* makeInputPanel();
    void showQRCodePanel(bool shows);
    void toggleLoginWay();

    QStackedWidget* pages_;
    QWidget* beforePassword_ = nullptr; // the page that led to the new account's password
    QStackedWidget* ways_;
    LQQRCodeLoginVC* qrcode_;
    QWidget* tipsBubble_; // points at the button below until it was used once
    LQButton* wayButton_;
    QWidget* signInSide_; // made of the four above
};
