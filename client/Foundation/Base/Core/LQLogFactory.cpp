/*
 * Takes log messages from any thread and hands them to the console, to a logger registered for the
 * flag, or to both. log() picks the sinks under the mutex, releases it, masks secrets once and
 * only then calls them. The setters change the same guarded state, so a new level or logger counts
 * from the next message on. The console sink formats a line and writes it to standard error.
 */
#include "LQLogFactory.h"

#include <QDateTime>
#include <QRegularExpression>
#include <sys/uio.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// Any number without a name of its own, such as 0 or LQLogNothing, is shown as DEBUG.
QString levelName(quint64 level) {
    switch (level) {
    case LQLogInfo:
        return u"INFO"_s;
    case LQLogWarn:
        return u"WARN"_s;
    case LQLogError:
        return u"ERROR"_s;
    default:
        return u"DEBUG"_s;
    }
}

// Commands and answers are logged as they are, and some carry what nobody may read there.
QString withoutSecrets(QString message) {
    // Group 1 keeps the name, the separator and an opening quote; the value runs up to the next
    // quote, backslash, "&", ",", ";", "}" or line end. So accessToken=abc&x=1 becomes
    // accessToken=***&x=1. The optional backslashes cover JSON quoted inside other JSON.
    static const QRegularExpression secret(
        uR"re(((?:password|accessToken|lgToken|smsCode|validateCode)\\?"?\s*[:=]\s*\\?"?)[^\\"&,;}\n]+)re"_s,
        QRegularExpression::CaseInsensitiveOption);
    return message.replace(secret, u"\\1***"_s);
}

} // namespace

QString LQConsoleLogger::logMessageFormat(quint64 level, const QString& flag, const char* file, quint64 line,
                                          const QString& message) {
    if (message.isEmpty())
        return {};
    const QString path = QString::fromUtf8(file);
    // One arg() call with all the texts fills the places in a single pass, so a "%1" inside the
    // message stays as it is. Without a slash in the path, lastIndexOf() gives -1 and mid(0) keeps
    // the whole name.
    return u"%1 [%2-%3](%4:%5): %6"_s.arg(
        QDateTime::currentDateTime().toString(u"MM-dd HH:mm:ss"_s), flag.isNull() ? u"(null)"_s : flag,
        levelName(level), path.mid(path.lastIndexOf(u'/') + 1), QString::number(line), message);
}

void LQConsoleLogger::log(quint64 level, const QString& flag, const char* file, const char*, quint64 line,
                          const QString& message) {
    QByteArray bytes = logMessageFormat(level, flag, file, line, message).toUtf8();
    if (bytes.isEmpty())
        return;
    char newline = '\n';
    // A message that ends with a newline is written without the second part, which would add a
    // blank line.
    const iovec parts[] = {{bytes.data(), size_t(bytes.size())}, {&newline, 1}};
    // Nobody can be told that standard error is gone.
    [[maybe_unused]] const auto written = writev(STDERR_FILENO, parts, bytes.endsWith('\n') ? 1 : 2);
}

LQLogFactory::LQLogFactory() : systemLogger_(std::make_shared<LQConsoleLogger>()) {}

LQLogFactory& LQLogFactory::sharedInstance() {
    static LQLogFactory factory;
    return factory;
}

void LQLogFactory::setSystemLogger(std::shared_ptr<LQLogger> logger) {
    const std::lock_guard lock(mutex_);
    systemLogger_ = std::move(logger);
}

quint64 LQLogFactory::systemLogLevel() const {
    const std::lock_guard lock(mutex_);
    return systemLevel_;
}

void LQLogFactory::setSystemLogLevel(quint64 level) {
    const std::lock_guard lock(mutex_);
    systemLevel_ = level;
}

void LQLogFactory::setLogLevel(quint64 level, const QString& flag) {
    if (flag.isNull())
        return;
    const std::lock_guard lock(mutex_);
    flagLogLevel_[flag] = level;
}

// The caller must hold mutex_; it isn't recursive, so locking here would block. The global level
// is looked up at each call, so changing it also reaches flags without a level of their own.
quint64 LQLogFactory::levelOf(const QString& flag) const {
    return flagLogLevel_.value(flag, systemLevel_);
}

quint64 LQLogFactory::getLogLevelByFlag(const QString& flag) const {
    const std::lock_guard lock(mutex_);
    return levelOf(flag);
}

void LQLogFactory::registerExternalLog(std::shared_ptr<LQLogger> logger, const QString& flag) {
    if (flag.isNull())
        return;
    const std::lock_guard lock(mutex_);
    if (logger)
        flagLogLogger_[flag] = std::move(logger);
    else
        flagLogLogger_.remove(flag);
}

void LQLogFactory::log(quint64 level, const QString& flag, const char* file, const char* function,
                       quint64 line, const QString& text) {
    std::shared_ptr<LQLogger> console, external;
    {
        // The copied pointers keep both sinks alive after the lock is gone, even if another thread
        // replaces them meanwhile. With the global level at 4 and the flag's at 1, a message of
        // level 2 reaches only the flag's logger, one of level 4 both.
        const auto& factory = sharedInstance();
        const std::lock_guard lock(factory.mutex_);
        const quint64 threshold = factory.levelOf(flag);
        if (level >= threshold) {
            external = factory.flagLogLogger_.value(flag);
            if (level >= factory.systemLevel_)
                console = factory.systemLogger_;
        }
    }
    // Leaves before the regular expression runs, so a message nobody wants costs little.
    if (!console && !external)
        return;
    const QString message = withoutSecrets(text);
    if (console)
        console->log(level, flag, file, function, line, message);
    if (external)
        external->log(level, flag, file, function, line, message);
}
