#pragma once

#include <QVariantMap>

#include <memory>
#include <vector>

// One station of a command's way. It hands the command on with pass(), or ends
// it by not doing so.
class LQAbstractValve {
public:
    virtual ~LQAbstractValve() = default;
    // What a valve adds to the parameters, the next ones see.
    virtual void invoke(const QString& alias, QVariantMap& param) = 0;

protected:
    void pass(const QString& alias, QVariantMap& param) const;

private:
    friend class LQPipelineValve;
    std::unique_ptr<LQAbstractValve> nextValve_;
};

// Whether someone is signed in, and the command that changes that.
class LQAuthorityService {
public:
    virtual ~LQAuthorityService() = default;
    virtual QString loginCommand() const = 0;
    virtual bool isLogin() const = 0;
};

class LQPipelineConfiguration {
public:
    virtual ~LQPipelineConfiguration() = default;
    virtual std::vector<std::unique_ptr<LQAbstractValve>> valveChain() const = 0; // new ones
    // Null: every command may run.
    virtual std::unique_ptr<LQAuthorityService> authorityService() const { return nullptr; }
};

// Where every command enters. Until it is configured there is only the last
// valve, which runs the command.
class LQPipelineValve {
public:
    static LQPipelineValve& sharedInstance();

    void setup(std::unique_ptr<LQPipelineConfiguration> configuration);
    void invoke(const QString& alias, QVariantMap& param);
    const LQPipelineConfiguration& configuration() const { return *configuration_; }

private:
    LQPipelineValve();

    std::unique_ptr<LQPipelineConfiguration> configuration_;
    std::shared_ptr<LQAbstractValve> firstValve_; // commands on their way keep their chain
};
