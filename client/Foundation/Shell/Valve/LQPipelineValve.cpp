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
    if (m_nextValve)
        m_nextValve->invoke(alias, param);
}

LQPipelineValve& LQPipelineValve::sharedInstance() {
    static LQPipelineValve valve;
    return valve;
}

LQPipelineValve::LQPipelineValve() {
    setup(std::make_unique<LQPipelineConfigurationDefault>());
}

void LQPipelineValve::setup(std::unique_ptr<LQPipelineConfiguration> configuration) {
    m_configuration = std::move(configuration);
    std::unique_ptr<LQAbstractValve> first;
    for (auto& valve : m_configuration->valveChain() | std::views::reverse) {
        valve->m_nextValve = std::move(first);
        first = std::move(valve);
    }
    m_firstValve = std::move(first);
}

void LQPipelineValve::invoke(const QString& alias, QVariantMap& param) {
    if (const auto first = m_firstValve)
        first->invoke(alias, param);
}
