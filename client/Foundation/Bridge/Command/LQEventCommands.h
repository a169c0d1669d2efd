#pragma once

#include "LQHybridCommand.h"

// eventName: the page hears of it until it unsubscribes or goes.
class LQHybridEventSubscribeCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override;
};

class LQHybridEventUnSubscribeCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override;
};
