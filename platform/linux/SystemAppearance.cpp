#include "platform/SystemAppearance.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusReply>
#include <QDBusVariant>
#include <QEvent>
#include <QPalette>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

const QString portalService = u"org.freedesktop.portal.Desktop"_s;
const QString portalPath = u"/org/freedesktop/portal/desktop"_s;
const QString portalSettings = u"org.freedesktop.portal.Settings"_s;
const QString appearanceGroup = u"org.freedesktop.appearance"_s;
const QString colorScheme = u"color-scheme"_s;

// 0 no preference, 1 dark, 2 light. Read() wraps the value in one variant more
// than the signal does.
std::optional<bool> darkFromPortal(QVariant value) {
    while (value.canConvert<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    switch (value.toUInt()) {
    case 1:
        return true;
    case 2:
        return false;
    default:
        return std::nullopt;
    }
}

} // namespace

// The desktop's preference, told by its portal at start and at each change.
class PortalColorScheme : public QObject {
    Q_OBJECT
public:
    explicit PortalColorScheme(QObject* parent) : QObject(parent) {
        qRegisterMetaType<QDBusVariant>(); // or the slot's signature is not understood
        auto bus = QDBusConnection::sessionBus();
        bus.connect(portalService, portalPath, portalSettings, u"SettingChanged"_s, this,
                    SLOT(settingChanged(QString, QString, QDBusVariant)));
        auto read = QDBusMessage::createMethodCall(portalService, portalPath, portalSettings, u"Read"_s);
        read << appearanceGroup << colorScheme;
        // A running portal answers within a few milliseconds, so that the first
        // window already has the right colours. One that has to start first
        // would hold the window up.
        read.setAutoStartService(false);
        const QDBusReply<QDBusVariant> running = bus.call(read, QDBus::Block, 100);
        if (running.isValid()) {
            atStart = darkFromPortal(running.value().variant());
            return;
        }
        read.setAutoStartService(true);
        auto* const answer = new QDBusPendingCallWatcher(bus.asyncCall(read), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            const QDBusPendingReply<QDBusVariant> reply = *answer;
            if (!reply.isError())
                emit changed(darkFromPortal(reply.value().variant()));
            answer->deleteLater();
        });
    }

    std::optional<bool> atStart;

signals:
    void changed(std::optional<bool> dark);

private slots:
    void settingChanged(const QString& group, const QString& key, const QDBusVariant& value) {
        if (group == appearanceGroup && key == colorScheme)
            emit changed(darkFromPortal(value.variant()));
    }
};

SystemAppearance& SystemAppearance::instance() {
    static auto* const appearance = new SystemAppearance; // goes with the application object
    return *appearance;
}

SystemAppearance::SystemAppearance() : QObject(qApp) {
    auto* const portal = new PortalColorScheme(this);
    connect(portal, &PortalColorScheme::changed, this, [this](std::optional<bool> dark) {
        desktop_ = dark;
        update();
    });
    qApp->installEventFilter(this);
    desktop_ = portal->atStart;
    update();
}

bool SystemAppearance::isDark() const {
    return dark_;
}

void SystemAppearance::setOverride(std::optional<bool> dark) {
    override_ = dark;
    update();
}

bool SystemAppearance::eventFilter(QObject* watched, QEvent* event) {
    if (watched == qApp && event->type() == QEvent::ApplicationPaletteChange)
        update();
    return false;
}

void SystemAppearance::update() {
    const auto palette = QApplication::palette();
    const bool paletteDark =
        palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness();
    const bool dark = override_.value_or(desktop_.value_or(paletteDark));
    if (std::exchange(dark_, dark) != dark)
        emit changed(dark);
}

} // namespace platform

#include "SystemAppearance.moc"
