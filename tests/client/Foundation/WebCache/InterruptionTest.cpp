#include "UpdatesFixture.h"

#include <QProcess>

#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

std::atomic<int> stepsLeft = -1; // changes of the installed apps' folder until this process dies

template <class Function>
Function* beforeStep(const char* name, const char* path) {
    if (std::strstr(path, "/apps/") && stepsLeft-- == 0)
        std::raise(SIGKILL);
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

} // namespace

// All that Qt and the standard library change folders with comes by here.
#pragma GCC visibility push(default)
extern "C" {
int rename(const char* from, const char* to) noexcept {
    return beforeStep<int(const char*, const char*)>("rename", to)(from, to);
}
int renameat2(int a, const char* from, int b, const char* to, unsigned flags) noexcept {
    return beforeStep<int(int, const char*, int, const char*, unsigned)>("renameat2", to)(a, from, b, to,
                                                                                          flags);
}
int linkat(int a, const char* from, int b, const char* to, int flags) noexcept {
    return beforeStep<int(int, const char*, int, const char*, int)>("linkat", to)(a, from, b, to, flags);
}
int unlink(const char* path) noexcept {
    return beforeStep<int(const char*)>("unlink", path)(path);
}
int rmdir(const char* path) noexcept {
    return beforeStep<int(const char*)>("rmdir", path)(path);
}
int mkdir(const char* path, mode_t mode) noexcept {
    return beforeStep<int(const char*, mode_t)>("mkdir", path)(path, mode);
}
}
#pragma GCC visibility pop

namespace {

class Interruption : public Updates {
protected:
    // What pages see of a version: one file that changes, one that stays, one that goes.
    QByteArray pages() { return page("shop/a.js") + page("shop/b.js") + page("shop/old.js"); }

    // An update in a process of its own that dies before the step. False: it came to its end.
    bool updateAndKill(int step) {
        QProcess process;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert(u"CACHE"_s, settings.rootFolder);
        environment.insert(u"SERVICE"_s, settings.zipPrefix);
        environment.insert(u"STEP"_s, QString::number(step));
        process.setProcessEnvironment(environment);
        process.start(
            QCoreApplication::applicationFilePath(),
            {u"--gtest_filter=Interruption.DISABLED_update"_s, u"--gtest_also_run_disabled_tests"_s});
        EXPECT_TRUE(process.waitForFinished(60'000));
        EXPECT_TRUE(process.exitStatus() == QProcess::CrashExit ? process.exitCode() == SIGKILL
                                                                : process.exitCode() == 0)
            << process.readAll().toStdString();
        return process.exitStatus() == QProcess::CrashExit;
    }
};

} // namespace

TEST_F(Interruption, DISABLED_update) { // the other process
    settings.rootFolder = qEnvironmentVariable("CACHE");
    serve(qEnvironmentVariable("SERVICE"));
    start();
    stepsLeft = qEnvironmentVariableIntValue("STEP");
    update();
    EXPECT_EQ(installedSeq("shop"), 8);
}

TEST_F(Interruption, atAnyStepLeavesAWholeVersion) {
    publish("shop", 7, {{"a.js", "a7"}, {"b.js", "b"}, {"old.js", "old"}});
    start();
    update();
    ASSERT_EQ(pages(), "a7bold");
    plinth.reset();
    const fs::path cache = settings.rootFolder.toStdString(), before = cache.string() + "-before";
    fs::rename(cache, before);
    packages().setVersion("3000");
    const quint32 all = settings.status;
    // Changes for the same version, then another version.
    for (const char* version : {"1.0", "1.1"}) {
        publish("shop", 8, {{"a.js", "a8"}, {"b.js", "b"}}, 5, version);
        int step = 0;
        for (bool died = true; died; ++step) {
            fs::remove_all(cache);
            fs::copy(before, cache, fs::copy_options::recursive);
            died = updateAndKill(step);
            settings.status = PlinthSettings::Serving;
            start();
            EXPECT_THAT(pages(), testing::AnyOf("a7bold", "a8bnone")) << version << " step " << step;
            settings.status = all;
            start();
            update();
            EXPECT_EQ(installedSeq("shop"), 8) << version << " step " << step;
            EXPECT_EQ(pages(), "a8bnone") << version << " step " << step;
            plinth.reset();
        }
        EXPECT_GT(step, 3); // the places, the table, what is old
    }
}
