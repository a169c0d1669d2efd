#pragma once

#include "Widgets/Base/LQView.h"

#include <functional>

class LQButton;

// Close, minimise and zoom for windows without a title bar. Zoom goes to full
// screen, with Alt alone held as the pointer comes it only enlarges.
class LQWindowControlView : public LQView {
    Q_OBJECT
public:
    explicit LQWindowControlView(QWidget* parent = nullptr);

    // What the close button does, asked at each click: 1 closes the window, any
    // other number ends the application.
    static void registerCloseFeature(std::function<quint64()> setting);

    void viewDidChangeStyle() override;
    QSize sizeHint() const override { return {64, 16}; }

protected:
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    LQButton* addButton(const QString& accessibleName, void (LQWindowControlView::*action)());
    void updateIconsForActive(bool active);
    void setIcons(const QString& close, const QString& minimal, const QString& zoom);
    void onClose();
    void onMinimal();
    void onZoom();

    LQButton* closeButton_;
    LQButton* minimalButton_;
    LQButton* zoomButton_;
    bool zoomsToFullScreen_ = false;
};
