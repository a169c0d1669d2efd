#include "platform/UserDefaults.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

using platform::UserDefaults;

namespace {

class UserDefaultsFile : public testing::Test {
protected:
    QTemporaryDir folder_;
    QString path_ = folder_.filePath(u"sub/defaults.cbor"_s);
};

} // namespace

TEST_F(UserDefaultsFile, KeepsTypesOverARestart) {
    const QVariantMap nested{{u"list"_s, QVariantList{1, u"二"_s}}, {u"b"_s, true}};
    {
        UserDefaults defaults(path_);
        defaults.setValue(u"nested"_s, nested);
        defaults.setValue(u"volume"_s, 0.25);
        defaults.setValue(u"gone"_s, 1);
        defaults.remove(u"gone"_s);
    }
    const UserDefaults defaults(path_);
    EXPECT_EQ(defaults.value(u"nested"_s).toMap(), nested);
    EXPECT_EQ(defaults.value(u"volume"_s), QVariant(0.25));
    EXPECT_FALSE(defaults.contains(u"gone"_s));
    EXPECT_EQ(defaults.value(u"gone"_s, 7), QVariant(7));
}

TEST_F(UserDefaultsFile, SaysWhenItCannotWriteAndTriesAgain) {
    UserDefaults defaults(path_);
    QFile blocker(folder_.filePath(u"sub"_s)); // a file where the folder should be
    ASSERT_TRUE(blocker.open(QIODevice::WriteOnly));
    defaults.setValue(u"a"_s, 1);
    EXPECT_FALSE(defaults.synchronize());
    blocker.remove();
    EXPECT_TRUE(defaults.synchronize());
    EXPECT_EQ(UserDefaults(path_).value(u"a"_s), QVariant(1));
}

TEST_F(UserDefaultsFile, KeepsADamagedFileAside) {
    QDir().mkpath(folder_.filePath(u"sub"_s));
    QFile file(path_);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("\xa1\x61");
    file.close();
    UserDefaults defaults(path_);
    EXPECT_FALSE(defaults.contains(u"a"_s));
    EXPECT_TRUE(QFile::exists(path_ + u".bad"_s));
}
