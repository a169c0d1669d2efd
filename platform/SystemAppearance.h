#pragma once

#include <QObject>

#include <optional>

namespace platform {

// Whether the desktop is light or dark at the moment.
class SystemAppearance : public QObject {
    Q_OBJECT
public:
    static SystemAppearance& instance(); // main thread, after the application object

    bool isDark() const;
    // For tests and previews; nothing follows the desktop again.
    void setOverride(std::optional<bool> dark);

signals:
    void changed(bool dark);

private:
    SystemAppearance();
    bool eventFilter(QObject* watched, QEvent* event) override;
    void update();

    std::optional<bool> override_;
    std::optional<bool> desktop_; // nothing: the desktop has no preference
    bool dark_ = false;
};

} // namespace platform
