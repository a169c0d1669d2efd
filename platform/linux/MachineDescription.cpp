#include "platform/MachineDescription.h"

#include <QDir>
#include <QFile>
#include <QSettings>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

// The interface of the route to everywhere: destination and mask are zero.
QString defaultRouteInterface() {
    QFile routes(u"/proc/net/route"_s);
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
    const QDir interfaces(u"/sys/class/net"_s);
    for (const auto& name : interfaces.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        if (interfaces.exists(name + u"/device"_s))
            return name;
    }
    return {};
}

} // namespace

QString systemName() {
    const QSettings release(u"/etc/os-release"_s, QSettings::IniFormat);
    return release.value(u"NAME"_s).toString();
}

QString hardwareAddress() {
    auto interface = defaultRouteInterface();
    if (interface.isEmpty())
        interface = firstRealInterface();
    QFile address(u"/sys/class/net/%1/address"_s.arg(interface));
    if (interface.isEmpty() || !address.open(QIODevice::ReadOnly))
        return {};
    return QString::fromLatin1(address.readAll().trimmed()).toUpper();
}

} // namespace platform
