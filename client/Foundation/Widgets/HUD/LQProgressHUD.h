#pragma once

#include "Widgets/Window/LQWindow.h"

#include <QElapsedTimer>

// A small dark panel with a spinner, or an animated picture, and a text while
// something takes time. Used once; it ends itself when dismissed.
//
// When somebody waits for its end it stays for at least 1.5 s, not counting its
// appearance, so that nothing flickers by.
class LQProgressHUD : public QObject {
    Q_OBJECT
public:
    // `image` names a picture of the application, shown at a quarter of its size; may be empty.
    static QPointer<LQProgressHUD> hudWithImage(const QString& image, const QString& text);

    void setMinimumShowingDuration(double seconds) { minimumShowingDuration_ = seconds; }

    // The application stays usable. Ends with dismissAnimated().
    void showAnimated(bool animated);
    void dismissAnimated(bool animated, std::function<void()> completion = {});

    // Blocks the application while `handler` works off the main thread. Returns
    // after `end` has run on the main thread.
    void beginModalWithHandler(std::function<void()> handler, std::function<void()> end);

private:
    LQProgressHUD(const QString& image, const QString& text);
    void appear(bool animated);
    void remove(const std::function<void()>& completion);
    int untilMinimum() const;

    LQWindow window_;
    QElapsedTimer shown_;
    double appearance_ = 0; // seconds that don't count as shown
    double minimumShowingDuration_ = 1.5;
};
