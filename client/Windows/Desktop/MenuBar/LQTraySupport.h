#pragma once

#include <QObject>

#include <memory>

class MenuBarStrip;
class QMenu;
class QSystemTrayIcon;

// The client's place in the desktop's menu bar: a strip with the playing song,
// and an icon in the tray where there is one. Neither, when both of the strip's
// parts are turned off.
class LQTraySupport : public QObject {
    Q_OBJECT
public:
    static LQTraySupport& sharedInstance(); // goes with the application object

    // Makes them anew from the settings, at the start and after a change.
    void rebuildTrayViewIfNeed();
    MenuBarStrip* strip() const { return strip_.get(); }
    bool leadsBack() const; // to a window that has been closed

signals:
    void mainWindowWanted();

private:
    explicit LQTraySupport(QObject* parent);
    ~LQTraySupport() override;
    void makeIcon();

    std::unique_ptr<MenuBarStrip> strip_;
    std::unique_ptr<QMenu> menu_;
    std::unique_ptr<QSystemTrayIcon> icon_;
};
