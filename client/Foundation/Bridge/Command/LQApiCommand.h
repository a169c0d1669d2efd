#pragma once

#include "LQHybridCommand.h"

// Calls the service's gateway for a page: api, v, param (a JSON object).
class LQApiCommand : public LQBaseHybridCommand {
public:
    void exec(PontelWebView& view, const QVariantMap& param) override;

    // Called with every successful answer before the page has it, on the main
    // thread: a page may have changed what the client shows.
    using Observer =
        std::function<void(const QString& api, const QVariantMap& parameters, const QVariantMap& data)>;
    static void observeAnswers(Observer observer);

    // What a page gets from this API is also posted as a notification of the API's name.
    static void registerHybridAspectApi(const QString& api);
    static void unregisterHybridAspectApi(const QString& api);
};
