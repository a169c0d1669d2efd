#pragma once

#include "Widgets/Style/LQStyledView.h"

class QPainterPath;

// A panel with an arrow that points at the view it belongs to. The owner keeps
// the popover; the popover owns its content and is as large as that wants to be.
class LQPopover : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    enum Behavior {
        ApplicationDefined = 0, // stays until close() and leaves the keyboard where it is
        Transient = 1,          // goes with the first click outside or Escape
    };

    explicit LQPopover(Behavior behavior = ApplicationDefined);

    QWidget* contentView() const { return content_; }
    void setContentView(QWidget* view);
    // A size of its own for the content; an empty one brings its size hint back.
    void setContentSize(const QSize& size);

    // Over the popover's own ground, which follows the style.
    QColor overlayColor() const { return overlay_; }
    void setOverlayColor(const QColor& color);

    // On the given side of a rectangle of the view, or on the other side where
    // the screen has no room. While open it follows the view, and it closes with it.
    virtual void showRelativeToRect(const QRect& rect, QWidget* view, Qt::Edge preferredEdge);
    bool isShown() const { return isVisible(); }

    // The popover that shows this view, if one does.
    static LQPopover* of(const QWidget* view);

    void viewDidChangeStyle() override { update(); }

signals:
    void didClose();

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    QMargins shadowMargins() const;
    QRect panelRect() const { return rect().marginsRemoved(shadowMargins()); }
    void paintShadow(QPainter& painter) const;
    void place();
    void leaveAnchor();
    QPainterPath outline() const;
    QRect contentRect() const;

    const bool seeThrough_;
    QWidget* content_ = nullptr;
    QSize ownContentSize_;
    QColor overlay_;
    QPointer<QWidget> anchor_;
    QRect anchorRect_;
    Qt::Edge preferredEdge_ = Qt::BottomEdge;
    Qt::Edge edge_ = Qt::BottomEdge; // the anchor's side on which it lies
    int arrowAt_ = 0;                // along the side with the arrow
};
