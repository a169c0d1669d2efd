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

namespace platform {

namespace {

const QString portalService = QStringLiteral("org.freedesktop.portal.Desktop");
const QString portalPath = QStringLiteral("/org/freedesktop/portal/desktop");
const QString portalSettings = QStringLiteral("org.freedesktop.portal.Settings");
const QString appearanceGroup = QStringLiteral("org.freedesktop.appearance");
const QString colorScheme = QStringLiteral("color-scheme");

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
        bus.connect(portalService, portalPath, portalSettings, QStringLiteral("SettingChanged"), this,
                    SLOT(settingChanged(QString, QString, QDBusVariant)));
        auto read =
            QDBusMessage::createMethodCall(portalService, portalPath, portalSettings, QStringLiteral("Read"));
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
        m_desktop = dark;
        update();
    });
    qApp->installEventFilter(this);
    m_desktop = portal->atStart;
    update();
}

bool SystemAppearance::isDark() const {
    return m_dark;
}

void SystemAppearance::setOverride(std::optional<bool> dark) {
    m_override = dark;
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
    const bool dark = m_override.value_or(m_desktop.value_or(paletteDark));
    if (std::exchange(m_dark, dark) != dark)
        emit changed(dark);
}

} // namespace platform

#include "SystemAppearance.moc"
