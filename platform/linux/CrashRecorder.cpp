/*
 * Leaves a text file with a short header, the signal's number and a stack trace when one of five
 * signals ends the process. recordCrashes does the work that needs memory or Qt ahead of time and
 * keeps the result in one static buffer; the handler puts the date into the path, writes the file
 * and raises the signal again. The spare stack that lets the handler run after an overflow is set
 * per thread: recordCrashes covers its caller, another thread has to call recordStackOverflows
 * itself.
 */
#include "platform/CrashRecorder.h"

#include <QCoreApplication>
#include <QDir>
#include <QSysInfo>

#include <chrono>
#include <csignal>
#include <cstring>
#include <execinfo.h>
#include <fcntl.h>
#include <memory>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace platform {

namespace {

constexpr int faults[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

// Made ready beforehand: the handler may neither allocate nor lock.
struct {
    char path[4096];
    size_t dateAt; // where the date goes
    char head[512];
} prepared;

void writeDigits(char* to, int width, unsigned value) {
    // Fills from the right, so zeros pad a short value: width 2 and value 7 give "07".
    while (width-- > 0) {
        to[width] = char('0' + value % 10);
        value /= 10;
    }
}

// Over the placeholder "YYYY-MM-DD-HHMMSS".
void writeDate(char* to) {
    using namespace std::chrono;
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    // Worked out in UTC, without localtime, which may lock.
    const sys_seconds time{seconds(now.tv_sec)};
    const auto day = floor<days>(time);
    const year_month_day date(day);
    const hh_mm_ss clock(time - day);
    writeDigits(to, 4, unsigned(int(date.year())));
    writeDigits(to + 5, 2, unsigned(date.month()));
    writeDigits(to + 8, 2, unsigned(date.day()));
    writeDigits(to + 11, 2, unsigned(clock.hours().count()));
    writeDigits(to + 13, 2, unsigned(clock.minutes().count()));
    writeDigits(to + 15, 2, unsigned(clock.seconds().count()));
}

void writeText(int file, const char* text) {
    [[maybe_unused]] const auto written = write(file, text, strlen(text));
}

void handleFault(int signal) {
    writeDate(prepared.path + prepared.dateAt);
    const int file = open(prepared.path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file >= 0) {
        char number[] = "Signal: 00\n\n";
        // Offset 8 is the first zero after "Signal: "; SIGSEGV, 11 on Linux, gives "Signal: 11".
        writeDigits(number + 8, 2, unsigned(signal));
        writeText(file, prepared.head);
        writeText(file, number);
        void* frames[64];
        backtrace_symbols_fd(frames, backtrace(frames, int(std::size(frames))), file);
        close(file);
    }
    // SA_NODEFER leaves the signal unblocked, so the default action takes effect right here.
    raise(signal); // the handler is gone: this one counts
}

// Where the handler runs when the thread's usual stack is used up.
struct HandlerStack {
    static constexpr size_t size = 64 * 1024;
    const std::unique_ptr<char[]> memory{new char[size]};

    HandlerStack() { use({.ss_sp = memory.get(), .ss_flags = 0, .ss_size = size}); }
    // Runs before memory is freed, so the system lets go of the block first.
    ~HandlerStack() { use({.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0}); }
    static void use(const stack_t& stack) { sigaltstack(&stack, nullptr); }
};

} // namespace

void recordStackOverflows() {
    // Built on a thread's first call and removed when the thread ends; further calls change
    // nothing.
    thread_local const HandlerStack stack;
}

void recordCrashes(const QString& folder, const QString& program) {
    QDir().mkpath(folder);
    const auto start = QDir::toNativeSeparators(folder + u'/' + program + u'_').toUtf8();
    const auto path = start + "YYYY-MM-DD-HHMMSS_" + QSysInfo::machineHostName().toUtf8() + ".crash";
    // The closing null needs a byte too. A path that doesn't fit means that no handler is
    // installed.
    if (path.size() >= qsizetype(sizeof prepared.path))
        return;
    strcpy(prepared.path, path.constData());
    prepared.dateAt = size_t(start.size());
    const auto head = u"Process: %1\nVersion: %2\nSystem: %3\n"_s.arg(
        program, QCoreApplication::applicationVersion(), QSysInfo::prettyProductName());
    qstrncpy(prepared.head, head.toUtf8().constData(), sizeof prepared.head);

    void* frame = nullptr;
    backtrace(&frame, 1); // loads what it needs while that is allowed

    recordStackOverflows();
    struct sigaction action {};
    action.sa_handler = handleFault;
    action.sa_flags = int(SA_RESETHAND | SA_ONSTACK | SA_NODEFER);
    for (const int fault : faults)
        sigaction(fault, &action, nullptr);
}

} // namespace platform
