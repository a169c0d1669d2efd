#pragma once

#include "LQView.h"

// A soft, tinted background that keeps clicks to itself. The desktop blurs what
// lies behind the window where it can; elsewhere the colour alone has to do, and
// is laid on thicker.
class LQBlurView : public LQView {
    Q_OBJECT
public:
    explicit LQBlurView(QWidget* parent = nullptr);

    // A blur below everything in `view`, which owns it: always as large as the
    // view, and without a say in clicks.
    static LQBlurView* insertInto(QWidget* view, bool blursBehindWindow);

    void setTranslucent(bool translucent);
    void setDark(bool dark);
    void setBlursBehindWindow(bool behind);
    void setOverlayColor(const QColor& color);
    // In the dark style, and always when dark.
    void setDarkOverlayColor(const QColor& color);
    void viewDidChangeStyle() override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void updateBlur();
    void updateOverlay();

    QColor overlayColor_{255, 255, 255, 178};
    QColor darkOverlayColor_;
    bool translucent_ = true;
    bool dark_ = false;
    bool behindWindow_ = false;
    bool isBlurred_ = false; // by the desktop
};
