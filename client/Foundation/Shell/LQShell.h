#pragma once

#include "Shell/Valve/LQPipelineValve.h"

#include <QStringList>
#include <QVariantMap>

#include <source_location>

// The command router: any part of the client asks for an action by a command
// URL, without knowing who performs it. See docs/commands.md for the commands.
//
// A command runs within the call, on the calling thread, and nothing is
// reported back; one that nobody knows is dropped. Its provider gets the
// parameters of the URL and three that the router writes: "_alias", the
// command's name; "_originalAlias", the URL as the caller gave it; and
// "_accessPoint", the entry used.
class LQShell {
public:
    static LQShell& sharedInstance();

    void exec(const QString& url);
    // The URL's own parameters go before these.
    void exec(const QString& url, const QVariantMap& param);

    // Of an alias, without its query: web pages and registered commands.
    bool canExec(const QString& alias) const;
    // Whether a web address stands for another command.
    bool canRewrite(const QString& url) const;

    void configPipeline(std::unique_ptr<LQPipelineConfiguration> configuration);

    void setEnableRecordExecuteLog(bool enable) { recordsExecLog_ = enable; }
    bool enableRecordExecuteLog() const { return recordsExecLog_; }
    QStringList exportExecuteLog() const { return execLog_; } // aliases, oldest first

    // The router's log lines are silent until then.
    void turnOnDebugLog();
    // For a command's provider under development: logs which function calls this.
    static void printInvokeEntryPoint(std::source_location caller = std::source_location::current());

private:
    LQShell();
    void run(const QString& url, QVariantMap param, const QString& accessPoint);

    bool recordsExecLog_ = false;
    QStringList execLog_;
};
