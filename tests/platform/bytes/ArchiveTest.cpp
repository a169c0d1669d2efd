#include "platform/Archive.h"

#include <QCborArray>
#include <QDateTime>
#include <gtest/gtest.h>

#include <random>

using namespace platform;

namespace {

struct Song {
    QString name;
    int seconds = 0;
    bool operator==(const Song&) const = default;
};

void registerSong() {
    archive::registerType<Song>(
        QStringLiteral("Song"),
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
        {QStringLiteral("song"), QVariant::fromValue(Song{QStringLiteral("伞骨第七根"), 226})},
        {QStringLiteral("list"),
         QVariantList{1, -2.5, true, QStringLiteral("x"), QByteArray("\0y", 2), QVariant()}},
        {QStringLiteral("when"), QDateTime::fromSecsSinceEpoch(1500000000, Qt::UTC)}};
    const auto decoded = archive::decode(archive::encode(value));
    ASSERT_TRUE(decoded);
    const auto map = decoded->toMap();
    EXPECT_EQ(map[QStringLiteral("song")].value<Song>(), (Song{QStringLiteral("伞骨第七根"), 226}));
    EXPECT_EQ(map[QStringLiteral("list")], value[QStringLiteral("list")]);
    EXPECT_EQ(map[QStringLiteral("when")], value[QStringLiteral("when")]);
}

TEST(Archive, ReadsUnknownTypesAsNothing) {
    const auto foreign = QCborValue(QCborTag(27), QCborArray{QStringLiteral("Stranger"), 1}).toCbor();
    const auto decoded = archive::decode(foreign);
    ASSERT_TRUE(decoded);
    EXPECT_FALSE(decoded->isValid());
}

TEST(Archive, SurvivesDamage) {
    registerSong();
    const auto good = archive::encode(QVariantList{QVariant::fromValue(Song{QStringLiteral("a"), 1}),
                                                   QVariantMap{{QStringLiteral("k"), QByteArray(100, 'x')}}});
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
