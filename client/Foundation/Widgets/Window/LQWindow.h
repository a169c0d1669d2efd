#pragma once

#include "Widgets/Style/LQStyledView.h"
#include "WindowDrag.h"

#include <QEventLoop>
#include <functional>

// Posted when another widget of the window takes the keyboard; sender: the window.
inline const QString LQWindowFirstResponderDidChangeNotification =
    QStringLiteral("LQWindowFirstResponderDidChangeNotification");

// The client's secondary windows: without a title bar, with rounded corners,
// dragged by their background.
//
// A panel may hang off another window, with which it moves. A modal window
// blocks the whole application, and the caller of show(), until it closes.
class LQWindow : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    enum Kind { Panel, Modal };

    explicit LQWindow(Kind kind = Panel);
    ~LQWindow() override;

    // Takes the view over and takes its size on. Its background gets the window's corners.
    virtual void setContentView(QWidget* view);
    QWidget* contentView() const { return content_; }
    void setCornerRadius(double points);
    // A see-through background behind the content; for panels whose content has none of its own.
    void setShowsBlurBackground(bool shows);
    void setMovableByBackground(bool movable) { movesByBackground_ = movable; }

    // How the content comes and goes, when it shouldn't just be there. A window
    // that animates closes 0.3 s after `dismiss`.
    struct Animator {
        std::function<void(QWidget* content)> present;
        std::function<void(QWidget* content)> dismiss;
    };
    void setControllerAnimator(Animator value);

    // Hangs the window off another one; null lets go.
    void setParentWindow(QWidget* parent);
    QWidget* parentWindow() const { return parentOfChild_; }
    void setParentWindowDidBecomeKeyWindow(std::function<void()> block) {
        parentBecameKey_ = std::move(block);
    }
    void setParentWindowDidResize(std::function<void()> block) { parentResized_ = std::move(block); }

    // Answers whether the window may close now, whoever asked for it.
    void setWindowShouldClose(std::function<bool()> answer) { shouldClose_ = std::move(answer); }

    // Brings the window to the front with the keyboard. Modal: returns after it
    // has closed. close() is QWidget's.
    void show();

    // The main windows' place in front of which dialogs and messages appear.
    static QWidget* keyWindow();
    // For whoever keeps a window to the application's end: its parts go while
    // windows can still be closed, which the application object's children outlive.
    static QObject* ownerUntilTheEnd();
    // Centred in front of `reference`, or on the screen, and never beyond its edges.
    void centerOn(const QWidget* reference);

    // Called when a screen has gone or has changed, once the desktop has had its time to move the
    // windows that were on it.
    static void afterChangeOfScreens(const QObject* owner, const std::function<void()>& call);
    // The nearest place in the room; what is too large for it begins at its corner.
    static QPoint placeWithin(const QRect& room, QRect window);

    // What is left of a window whose corners are cut off, pixel by pixel.
    static QRegion roundedRegion(const QRect& rect, double radius);

    void viewDidChangeStyle() override;

protected:
    // What the drawn edge of the window takes: a shadow, or a line where the desktop has no see-through.
    QMargins frameMargins() const;
    // The window's outline on desktops without see-through.
    virtual QRegion opaqueShape() const;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void bringUp();
    void updateBlur();
    void runModal();

    const Kind kind_;
    const bool seeThrough_;
    double radius_ = 5;
    bool blurBackground_;
    bool isBlurred_ = false; // by the desktop
    bool movesByBackground_ = true;
    WindowDrag drag_;
    bool dismissing_ = false;
    bool dismissed_ = false;
    QWidget* content_ = nullptr;
    Animator animator_;
    QPointer<QWidget> parentOfChild_;
    QPoint parentPosition_;
    std::function<void()> parentBecameKey_, parentResized_;
    std::function<bool()> shouldClose_;
    QEventLoop* modalLoop_ = nullptr;
    QPointer<QWidget> previousKeyWindow_;
};
