#pragma once

#include <QByteArray>

namespace service {

// The signature that a text must carry: the gateway's own reading of the rule,
// with the secrets that development builds of the client are made with.
QByteArray gatewaySignature(const QByteArray& signText);

} // namespace service
