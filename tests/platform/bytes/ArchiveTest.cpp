#include "platform/Archive.h"

#include <QCborArray>
#include <QDateTime>
#include <gtest/gtest.h>

#include <random>

using namespace Qt::StringLiterals;

using namespace platform;

namespace {

struct Song {
    QString name;
    int seconds = 0;
    bool operator==(const Song&) const = default;
};

void registerSong() {
    archive::registerType<Song>(
        u"Song"_s,
        [](const Song& song) {
            return QCborValue(QCborArray{song.name, song.seconds});
        },
        [](const QCborValue& value) -> std::optional<Song> {
            const auto fields = value.toArray();
            if (fields.size() != 2)
                return std::nullopt;
            return Song{fields[0].toString(), int(fields[1].toInteger())};
        });
}

} // namespace

Q_DECLARE_METATYPE(Song)

TEST(Archive, GivesBackWhatItTook) {
    registerSong();
    const QVariantMap value{
        {u"song"_s, QVariant::fromValue(Song{u"伞骨第七根"_s, 226})},
        {u"list"_s, QVariantList{1, -2.5, true, u"x"_s, QByteArray("\0y", 2), QVariant()}},
        {u"when"_s, QDateTime::fromSecsSinceEpoch(1500000000, Qt::UTC)}};
    const auto decoded = archive::decode(archive::encode(value));
    ASSERT_TRUE(decoded);
    const auto map = decoded->toMap();
    EXPECT_EQ(map[u"song"_s].value<Song>(), (Song{u"伞骨第七根"_s, 226}));
    EXPECT_EQ(map[u"list"_s], value[u"list"_s]);
    EXPECT_EQ(map[u"when"_s], value[u"when"_s]);
}

TEST(Archive, ReadsUnknownTypesAsNothing) {
    const auto foreign = QCborValue(QCborTag(27), QCborArray{u"Stranger"_s, 1}).toCbor();
    const auto decoded = archive::decode(foreign);
    ASSERT_TRUE(decoded);
    EXPECT_FALSE(decoded->isValid());
}

TEST(Archive, SurvivesDamage) {
    registerSong();
    const auto good = archive::encode(
        QVariantList{QVariant::fromValue(Song{u"a"_s, 1}), QVariantMap{{u"k"_s, QByteArray(100, 'x')}}});
    for (int length = 0; length < good.size(); ++length)
        EXPECT_FALSE(archive::decode(good.first(length))) << "cut at " << length;
    EXPECT_FALSE(archive::decode(good + 'x'));

    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        auto damaged = good;
        for (int flips = 0; flips < 3; ++flips)
            damaged[int(random() % unsigned(damaged.size()))] = char(random());
        archive::decode(damaged); // any answer, no report
    }
}
