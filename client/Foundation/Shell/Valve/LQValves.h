#pragma once

#include "LQPipelineValve.h"

// The client's valves, in the order of its chain.

// Where parameters can be checked or changed before anyone acts on them.
class LQParameterFilterValve : public LQAbstractValve {
    void invoke(const QString& alias, QVariantMap& param) override;
};

// Sends a command that needs a signed-in user to the login command instead,
// which runs it again afterwards.
class LQAuthorityValve : public LQAbstractValve {
    void invoke(const QString& alias, QVariantMap& param) override;
};

// Runs another command in place of one that a rule rewrites; drops what nobody
// knows.
class LQRewriteValve : public LQAbstractValve {
    void invoke(const QString& alias, QVariantMap& param) override;
};

// The last one: hands the command to its provider.
class LQExecutorValve : public LQAbstractValve {
    void invoke(const QString& alias, QVariantMap& param) override;
};

// The chain alone: who can sign a user in adds the authority service.
class LQMacPipelineConfiguration : public LQPipelineConfiguration {
public:
    std::vector<std::unique_ptr<LQAbstractValve>> valveChain() const override;
};
