#pragma once

#include "LQLoginRepo.h"
#include "Widgets/Base/LQView.h"

#include <QElapsedTimer>
#include <QTimer>

class LQImageView;
class LQLabel;
class LQLinkLabel;
class LQPrimaryButton;

// A code to scan with the phone. While it shows, the panel asks once a second
// what became of it, and signs in when the phone has agreed.
class LQQRCodeLoginVC : public QWidget {
    Q_OBJECT
public:
    explicit LQQRCodeLoginVC(QWidget* parent = nullptr);

    // With the code shown before if it is fresh: at most 120 s old, neither expired nor used.
    void reloadAndDetect();
    void stopDetect();

private:
    void renew();
    void startDetect();
    void query();
    void handleState(int state, const LQHTTPAuthToken& signIn);

    LQLoginRepo repo_;
    QString token_; // of the code on show
    QElapsedTimer age_;
    bool used_ = true; // the code is of no more use
    bool querying_ = false;
    QTimer detectTimer_;

    LQLabel* title_;
    LQLabel* hint_;
    LQImageView* code_;
    LQView* cover_; // over a code that doesn't count any more
    LQLabel* state_;
    LQPrimaryButton* renewButton_;
    LQLinkLabel* rescanLink_; // once a phone has scanned it, for another one
};
