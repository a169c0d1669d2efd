#include "platform/MachineDescription.h"

#include <QDir>
#include <QFile>
#include <QSettings>

namespace platform {

namespace {

// The interface of the route to everywhere: destination and mask are zero.
QString defaultRouteInterface() {
    QFile routes(QStringLiteral("/proc/net/route"));
    if (!routes.open(QIODevice::ReadOnly))
        return {};
    for (const auto& line : routes.readAll().split('\n')) {
        const auto fields = line.split('\t');
        if (fields.size() > 7 && fields[1] == "00000000" && fields[7] == "00000000")
            return QString::fromLatin1(fields[0]);
    }
    return {};
}

// The first interface with a device behind it: no loopback, bridge or tunnel.
QString firstRealInterface() {
    const QDir interfaces(QStringLiteral("/sys/class/net"));
    for (const auto& name : interfaces.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        if (interfaces.exists(name + QStringLiteral("/device")))
            return name;
    }
    return {};
}

} // namespace

QString systemName() {
    const QSettings release(QStringLiteral("/etc/os-release"), QSettings::IniFormat);
    return release.value(QStringLiteral("NAME")).toString();
}

QString hardwareAddress() {
    auto interface = defaultRouteInterface();
    if (interface.isEmpty())
        interface = firstRealInterface();
    QFile address(QStringLiteral("/sys/class/net/%1/address").arg(interface));
    if (interface.isEmpty() || !address.open(QIODevice::ReadOnly))
        return {};
    return QString::fromLatin1(address.readAll().trimmed()).toUpper();
}

} // namespace platform
