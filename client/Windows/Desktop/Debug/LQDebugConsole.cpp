/*
 * A read-only text widget that receives the log's messages for one flag as long as it exists. Its
 * constructor registers a ConsoleLogger and its destructor takes the registration back. The logger
 * formats a message on the thread that logs it, then has the text appended on the main thread,
 * where widgets must be used.
 */
#include "LQDebugConsole.h"

#include "Widgets/Window/LQWindow.h"
#include "platform/MainThread.h"

using namespace Qt::StringLiterals;

namespace {

const QString shownFlag = u"Default"_s;

// The log may still hold it when the console has gone.
class ConsoleLogger : public LQLogger {
public:
    explicit ConsoleLogger(QPlainTextEdit* console) : console_(console) {}

    void log(quint64 level, const QString& flag, const char* file, const char*, quint64 line,
             const QString& message) override {
        const QString text = LQConsoleLogger::logMessageFormat(level, flag, file, line, message);
        if (text.isEmpty())
            return;
        // Captures a copy of the guarded pointer and not the logger, since it may run after both
        // logger and console have gone. It then does nothing.
        const auto append = [console = console_, text] {
            if (console)
                console->appendPlainText(text);
        };
        if (platform::isMainThread())
            append();
        else
            platform::runOnMainThread(append);
    }

private:
    const QPointer<QPlainTextEdit> console_;
};

} // namespace

LQDebugConsole::LQDebugConsole(QWidget* parent) : QPlainTextEdit(parent) {
    setReadOnly(true);
    setFrameShape(QFrame::NoFrame);
    QFont font(u"monospace"_s);
    font.setStyleHint(QFont::Monospace);
    font.setPixelSize(10); // the smallest that is still read with ease
    setFont(font);
    QPalette colors = palette();
    colors.setColor(QPalette::Base, Qt::black);
    colors.setColor(QPalette::Text, Qt::green);
    setPalette(colors);
    setAccessibleName(u"调试日志"_s);
    LQLogFactory::sharedInstance().registerExternalLog(std::make_shared<ConsoleLogger>(this), shownFlag);
}

LQDebugConsole::~LQDebugConsole() {
    LQLogFactory::sharedInstance().registerExternalLog(nullptr, shownFlag);
}

void LQDebugConsole::showDebugConsole() {
    static QPointer<LQDebugConsole> shown;
    // Must come before the new console is made: the old one's destructor clears the registration
    // under the shared flag and would otherwise take out the new logger. When the user has closed
    // the console, the pointer is already null.
    delete shown;
    shown = new LQDebugConsole;
    shown->setParent(LQWindow::keyWindow(), Qt::Window | Qt::WindowStaysOnTopHint);
    shown->setAttribute(Qt::WA_DeleteOnClose);
    shown->setWindowTitle(u"调试日志"_s);
    shown->setMinimumSize(300, 500);
    shown->show();
    shown->activateWindow();
}
