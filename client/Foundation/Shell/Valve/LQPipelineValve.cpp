/*
 * Links a configuration's valves into a chain in which each valve owns the next, and sends every
 * command in at the first. The constructor sets up a default, so a configuration is there from the
 * beginning. setup() must not be given null, as it asks for the valves at once.
 */
#include "LQPipelineValve.h"

#include "LQValves.h"

#include <ranges>

namespace {

class LQPipelineConfigurationDefault : public LQPipelineConfiguration {
    std::vector<std::unique_ptr<LQAbstractValve>> valveChain() const override {
        std::vector<std::unique_ptr<LQAbstractValve>> chain;
        chain.push_back(std::make_unique<LQExecutorValve>());
        return chain;
    }
};

} // namespace

void LQAbstractValve::pass(const QString& alias, QVariantMap& param) const {
    if (nextValve_)
        nextValve_->invoke(alias, param);
}

LQPipelineValve& LQPipelineValve::sharedInstance() {
    static LQPipelineValve valve;
    return valve;
}

LQPipelineValve::LQPipelineValve() {
    setup(std::make_unique<LQPipelineConfigurationDefault>());
}

void LQPipelineValve::setup(std::unique_ptr<LQPipelineConfiguration> configuration) {
    configuration_ = std::move(configuration);
    std::unique_ptr<LQAbstractValve> first;
    // Built from the back: of A, B, C, first C gets no successor, then B takes C and A takes B.
    for (auto& valve : configuration_->valveChain() | std::views::reverse) {
        valve->nextValve_ = std::move(first);
        first = std::move(valve);
    }
    firstValve_ = std::move(first);
}

void LQPipelineValve::invoke(const QString& alias, QVariantMap& param) {
    // The local copy keeps the chain alive if the command itself calls setup(), which would
    // otherwise destroy the valve that is running.
    if (const auto first = firstValve_)
        first->invoke(alias, param);
}
