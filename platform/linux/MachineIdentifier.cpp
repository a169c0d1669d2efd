#include "platform/MachineIdentifier.h"

#include "platform/Paths.h"
#include "platform/UserDefaults.h"

#include <QFile>
#include <QMessageAuthenticationCode>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

QString readIdentifier() {
    QFile file(qEnvironmentVariable("PELORA_MACHINE_ID_FILE", u"/etc/machine-id"_s));
    if (file.open(QIODevice::ReadOnly)) {
        // machine-id(5) asks for a keyed digest instead of the identifier itself.
        const auto machine = file.readAll().trimmed();
        if (machine.size() == 32) {
            const auto digest = QMessageAuthenticationCode::hash(
                machine, paths::bundleIdentifier().toLatin1(), QCryptographicHash::Sha256);
            return QUuid::fromRfc4122(digest.first(16)).toString(QUuid::WithoutBraces).toUpper();
        }
    }
    auto& defaults = UserDefaults::standard();
    const auto key = u"machineIdentifier"_s;
    auto identifier = defaults.value(key).toString();
    if (identifier.isEmpty()) {
        identifier = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
        defaults.setValue(key, identifier);
        // Encrypted storage is keyed by it: it must not be lost before the first key is used.
        defaults.synchronize();
    }
    return identifier;
}

} // namespace

QString machineIdentifier() {
    static const QString identifier = readIdentifier();
    return identifier;
}

} // namespace platform
