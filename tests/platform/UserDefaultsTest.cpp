#include "platform/UserDefaults.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using platform::UserDefaults;

namespace {

class UserDefaultsFile : public testing::Test {
protected:
    QTemporaryDir folder;
    QString path = folder.filePath(QStringLiteral("sub/defaults.cbor"));
};

} // namespace

TEST_F(UserDefaultsFile, KeepsTypesOverARestart) {
    const QVariantMap nested{{QStringLiteral("list"), QVariantList{1, QStringLiteral("二")}},
                             {QStringLiteral("b"), true}};
    {
        UserDefaults defaults(path);
        defaults.setValue(QStringLiteral("nested"), nested);
        defaults.setValue(QStringLiteral("volume"), 0.25);
        defaults.setValue(QStringLiteral("gone"), 1);
        defaults.remove(QStringLiteral("gone"));
    }
    const UserDefaults defaults(path);
    EXPECT_EQ(defaults.value(QStringLiteral("nested")).toMap(), nested);
    EXPECT_EQ(defaults.value(QStringLiteral("volume")), QVariant(0.25));
    EXPECT_FALSE(defaults.contains(QStringLiteral("gone")));
    EXPECT_EQ(defaults.value(QStringLiteral("gone"), 7), QVariant(7));
}

TEST_F(UserDefaultsFile, SaysWhenItCannotWriteAndTriesAgain) {
    UserDefaults defaults(path);
    QFile blocker(folder.filePath(QStringLiteral("sub"))); // a file where the folder should be
    ASSERT_TRUE(blocker.open(QIODevice::WriteOnly));
    defaults.setValue(QStringLiteral("a"), 1);
    EXPECT_FALSE(defaults.synchronize());
    blocker.remove();
    EXPECT_TRUE(defaults.synchronize());
    EXPECT_EQ(UserDefaults(path).value(QStringLiteral("a")), QVariant(1));
}

TEST_F(UserDefaultsFile, KeepsADamagedFileAside) {
    QDir().mkpath(folder.filePath(QStringLiteral("sub")));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("\xa1\x61");
    file.close();
    UserDefaults defaults(path);
    EXPECT_FALSE(defaults.contains(QStringLiteral("a")));
    EXPECT_TRUE(QFile::exists(path + QStringLiteral(".bad")));
}
