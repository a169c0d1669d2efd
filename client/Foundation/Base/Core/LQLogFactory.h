#pragma once

#include <QHash>
#include <QString>
#include <memory>
#include <mutex>
#include <source_location>

// Anything above LQLogError serves as a threshold that silences a sink.
enum LQLogLevel : quint64 {
    LQLogDebug = 1,
    LQLogInfo = 2,
    LQLogWarn = 3,
    LQLogError = 4,
    LQLogNothing = 100000,
};

// A sink. Called on the thread that logs, with no lock of the factory held.
class LQLogger {
public:
    virtual ~LQLogger() = default;
    // `flag` and `message` may be null strings; `file` and `function` may be null.
    virtual void log(quint64 level, const QString& flag, const char* file, const char* function, quint64 line,
                     const QString& message) = 0;
};

// Writes one line a message to standard error, each in a single system call.
class LQConsoleLogger : public LQLogger {
public:
    void log(quint64 level, const QString& flag, const char* file, const char* function, quint64 line,
             const QString& message) override;

    // The console line without its newline; null when there is no message.
    static QString logMessageFormat(quint64 level, const QString& flag, const char* file, quint64 line,
                                    const QString& message);
};

// The client's one logging core. A message reaches the console when its level
// is at least the global level and its flag's level, and the flag's registered
// logger when it is at least the flag's level. A flag without a level of its
// own has the global one. Passwords, tokens and codes are left out of what is
// written. Every operation may be called from any thread.
class LQLogFactory {
public:
    static LQLogFactory& sharedInstance();

    void setSystemLogger(std::shared_ptr<LQLogger> logger);
    quint64 systemLogLevel() const;
    void setSystemLogLevel(quint64 level);
    // Does nothing for a null flag.
    void setLogLevel(quint64 level, const QString& flag);
    quint64 getLogLevelByFlag(const QString& flag) const;
    // One logger a flag; null takes the earlier one away.
    void registerExternalLog(std::shared_ptr<LQLogger> logger, const QString& flag);

    static void log(quint64 level, const QString& flag, const char* file, const char* function, quint64 line,
                    const QString& message);

private:
    LQLogFactory();
    quint64 levelOf(const QString& flag) const;

    mutable std::mutex mutex_;
    std::shared_ptr<LQLogger> systemLogger_;
    quint64 systemLevel_ = LQLogError;
    QHash<QString, quint64> flagLogLevel_;
    QHash<QString, std::shared_ptr<LQLogger>> flagLogLogger_;
};

// What call sites use: LQLog("LQShell", u"ran %1"_s.arg(command)).
inline void LQLog(const QString& flag, const QString& message, quint64 level = LQLogDebug,
                  std::source_location at = std::source_location::current()) {
    LQLogFactory::log(level, flag, at.file_name(), at.function_name(), at.line(), message);
}
