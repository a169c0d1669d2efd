/*
 * Gives the test program a temporary home folder through its environment and can rerun one test of
 * the same binary in a child process through the shell.
 */
#include "TestHome.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include <memory>

using namespace Qt::StringLiterals;

namespace {

// Before main, so that nothing has looked for a folder yet.
const std::unique_ptr<QTemporaryDir> home = []() -> std::unique_ptr<QTemporaryDir> {
    // A child started by runInNewProcess inherits the variable, keeps its parent's folder and
    // leaves the removal to the parent.
    if (qEnvironmentVariableIsSet("PELORA_TEST_HOME"))
        return nullptr;
    auto folder = std::make_unique<QTemporaryDir>();
    for (const char* variable : {"PELORA_TEST_HOME", "HOME", "XDG_DATA_HOME"})
        qputenv(variable, folder->path().toUtf8());
    return folder;
}();

} // namespace

QString TestHome::path() {
    return qEnvironmentVariable("PELORA_TEST_HOME");
}

void TestHome::runInNewProcess(const char* test) {
    const QString result = path() + "/result";
    const QString command = u"%1 --gtest_also_run_disabled_tests --gtest_filter=%2 > %3 2>&1"_s.arg(
        QFile::symLinkTarget("/proc/self/exe"), test, result);
    const int status = std::system(command.toUtf8());
    QFile output(result);
    const QByteArray text = output.open(QIODevice::ReadOnly) ? output.readAll() : QByteArray();
    // A filter that matches no test can still exit with 0.
    EXPECT_TRUE(status == 0 && text.contains("Running 1 test")) << text.toStdString();
}
