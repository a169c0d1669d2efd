/*
 * Copies a 400,000-byte file a thousand times while a second thread keeps moving the process's
 * file size limit, and accepts a complete copy or a reported error, but no silent short copy.
 */
#include "Base/Utils/CopyFile.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <sys/resource.h>
#include <thread>

// What fills the disk and makes room on it again is a limit here.
TEST(CopyFileTest, IsWholeOrAnErrorWhileTheDiskFillsAndGetsRoom) {
    const QTemporaryDir folder;
    QFile source(folder.filePath("source"));
    ASSERT_TRUE(source.open(QIODevice::WriteOnly));
    source.write(QByteArray(400'000, 'a'));
    source.close();

    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // By default this signal ends the process when a write passes the limit; ignored, it lets the
    // write fail with an error.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    std::atomic<bool> isOver = false;
    std::jthread disk([&] {
        // Steps through 0, 100,000 up to 500,000 and starts again, so just 400,000 and 500,000
        // leave room for the whole file. The hard limit is kept, as the soft one could not be
        // raised above it again.
        for (rlim_t room = 0; !isOver; room = (room + 100'000) % 600'000) {
            const rlimit limit{room, before.rlim_max};
            setrlimit(RLIMIT_FSIZE, &limit);
        }
        setrlimit(RLIMIT_FSIZE, &before);
    });
    const std::string from = source.fileName().toStdString(), to = folder.filePath("copy").toStdString();
    int whole = 0, failed = 0, cut = 0;
    for (int i = 0; i < 1000; ++i)
        if (copyFile(from, to))
            ++failed;
        else
            ++(std::filesystem::file_size(to) == 400'000 ? whole : cut);
    isOver = true;
    // The thread puts the old limit back before it ends, so the signal is handled as before only
    // after that.
    disk.join();
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(cut, 0) << "of " << whole + failed + cut;
}
