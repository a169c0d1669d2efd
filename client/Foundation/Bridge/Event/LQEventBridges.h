#pragma once

#include "LQHybridEventCenter.h"

// Who is signed in now, whatever the notification says.
class LQUserChangedEventBridge : public LQBaseEventBridge {
public:
    LQUserChangedEventBridge();
    QVariantMap payload(const QVariantMap& userInfo) const override;
};

class LQApplicationActiveEventBridge : public LQBaseEventBridge {
public:
    LQApplicationActiveEventBridge();
    QVariantMap payload(const QVariantMap& userInfo) const override;
};

// These say what their notifications say.
std::vector<std::unique_ptr<LQBaseEventBridge>> plainEventBridges();
