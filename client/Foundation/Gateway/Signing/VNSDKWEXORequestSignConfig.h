#pragma once

#include <QStringList>

// The APIs whose calls need the signature of a signed-in user. Names compare
// without case. Callable from any thread.
namespace VNSDKWEXORequestSignConfig {

void addEcodeSignAPI(const QStringList& apis);
bool needLoginSignForMethod(const QString& api);

} // namespace VNSDKWEXORequestSignConfig
