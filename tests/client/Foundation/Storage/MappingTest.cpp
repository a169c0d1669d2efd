/*
 * Drives the object mapping against a real database of the module "mapping": entities describe
 * tables, objects are filled in memory and stored by save or by a context's commit, and queries or
 * ids bring them back. The fixture clears the module before each test, so rows and ids start
 * afresh, while the two entities at the top live as long as the process. Later tests set up tables
 * by raw SQL, in this database or in a separate file, to see how the mapping copes with tables it
 * did not make.
 */
#include "Storage/Mapping/UVFSMigrator.h"
#include "Storage/Mapping/UVFSQuery.h"
#include "Storage/Module/UVFSCacheManager.h"
#include "Storage/Module/UVFSDatabaseManager.h"

#include "TestHome.h"

#include <gmock/gmock.h>

#include <QDateTime>
#include <QImage>
#include <QUrl>

#include <future>

using namespace Qt::StringLiterals;

namespace {

// Stands before song, which takes its address: constants of one file are constructed in order, so
// this one is complete by then.
const UVFSEntity album(u"Album"_s, {{u"title"_s}}, {.module = u"mapping"_s});
const UVFSEntity song(u"Song"_s,
                      {{u"title"_s},
                       {u"plays"_s, UVFSProperty::Integer},
                       {u"added"_s, UVFSProperty::Date},
                       {u"tags"_s, UVFSProperty::Archived},
                       {u"album"_s, UVFSProperty::Entity, {}, &album}},
                      {.module = u"mapping"_s,
                       .uniqueProperties = {u"title"_s},
                       .indexes = {{u"title"_s, UVFSIndex::CaseInsensitive}}});

class MappingTest : public testing::Test {
protected:
    // Clearing before a test rather than after it also removes what a test that stopped halfway
    // left behind.
    void SetUp() override { UVFSCacheManager::sharedManager().removeCacheForModule(u"mapping"_s); }

    // Sets the title in memory only; no row exists until the caller saves the object or commits
    // its context. The entity has to have a property called title, itself or through its parent.
    static UVFSObject::Pointer make(const UVFSEntity& entity, const QString& title) {
        auto object = std::make_shared<UVFSObject>(entity);
        object->setValue(u"title"_s, title);
        return object;
    }
};

TEST_F(MappingTest, SavesRelatedObjectsFirst) {
    const auto owner = make(song, u"Song 1"_s);
    const auto related = make(album, u"Album 1"_s);
    // The last three digits are milliseconds: a date stored in whole seconds would come back as
    // 1234567890000 and fail the comparison.
    const auto added = QDateTime::fromMSecsSinceEpoch(1234567890123);
    // Text beside a number, so the archived form has to keep the type of each element.
    const QVariantList tags{u"a"_s, 1};
    // The album has no row yet. Saving the owner has to store it first, because the owner's column
    // holds the album's id.
    owner->setRelated(u"album"_s, related);
    owner->setValue(u"added"_s, added);
    owner->setValue(u"tags"_s, tags);
    ASSERT_TRUE(owner->save());
    EXPECT_TRUE(related->isStored());
    EXPECT_EQ(owner->value(u"album"_s), related->id());
    // Has no album, so the condition on album.title must leave it out; otherwise two songs would
    // be found.
    ASSERT_TRUE(make(song, u"Song 2"_s)->save());

    UVFSQuery query(song);
    query.where(u"album.title = ?"_s, {u"Album 1"_s});
    // The second round uses the same query object again: a fetch must not use up its condition or
    // its bound values.
    for (int run = 0; run < 2; ++run) {
        const auto found = query.fetch();
        ASSERT_EQ(found.size(), 1u);
        EXPECT_EQ(found[0]->id(), owner->id());
        EXPECT_EQ(found[0]->value(u"added"_s), added);
        EXPECT_EQ(found[0]->value(u"tags"_s), tags);
        EXPECT_EQ(found[0]->value(u"plays"_s), 0);
        EXPECT_EQ(found[0]->related(u"album"_s)->value(u"title"_s), u"Album 1"_s);
    }
}

TEST_F(MappingTest, KeepsUniqueValuesAndLargeKeys) {
    const auto first = make(song, u"same"_s);
    // Above 2^32 (4,294,967,296), so an id cut to 32 bits anywhere on the way would show.
    first->setId(5'000'000'000);
    ASSERT_TRUE(first->save());
    // A second save updates the object's own row, so its title does not clash with itself; another
    // object with that title is refused below.
    EXPECT_TRUE(first->save());
    EXPECT_FALSE(make(song, u"same"_s)->save());
    const auto next = make(song, u"other"_s);
    ASSERT_TRUE(next->save());
    EXPECT_EQ(next->id(), 5'000'000'001);
    ASSERT_TRUE(first->remove());
    // An id without a row still gives an object. isStored() tells the difference, and saving then
    // creates the row under the chosen id.
    const auto missing = UVFSObject::withId(song, 4'000'000'000);
    EXPECT_FALSE(missing->isStored());
    missing->setValue(u"title"_s, u"chosen"_s);
    ASSERT_TRUE(missing->save());
    EXPECT_EQ(UVFSObject::withId(song, 4'000'000'000)->value(u"title"_s), u"chosen"_s);
    // "Id" can be set and read like a property and is the same value as id().
    missing->setValue(u"Id"_s, 4);
    EXPECT_EQ(missing->id(), 4);
    EXPECT_EQ(missing->value(u"Id"_s), 4);
    // After its removal the object is stored as a new one. The highest id in the table is
    // 5,000,000,001, so it gets the next one and not its former 5,000,000,000.
    ASSERT_TRUE(first->save());
    EXPECT_EQ(first->id(), 5'000'000'002);
}

TEST_F(MappingTest, CommitsTogetherAndTellsOfFailures) {
    UVFSObjectContext context;
    EXPECT_TRUE(context.commit());
    for (int i = 1; i <= 3; ++i) {
        const auto object = make(song, u"Song %1"_s.arg(i));
        object->setValue(u"plays"_s, i);
        context.insertObject(object);
    }
    ASSERT_TRUE(context.commit());
    UVFSQuery query(song);
    EXPECT_EQ(query.count(), 3);
    EXPECT_EQ(query.sum(u"plays"_s), 6);
    // The expression yields 0 for the song with 1 play and 1 for those with 2 and 3, hence two
    // distinct values for three rows.
    EXPECT_EQ(query.distinct(u"plays > 1"_s).size(), 2);
    // One placeholder takes a whole list, and the value after it must still reach the second
    // placeholder. Plays 1 and 2 match two songs, and the title rules out the first.
    EXPECT_EQ(
        UVFSQuery(song).where(u"plays IN (?) AND title != ?"_s, {QVariantList{1, 2}, u"Song 1"_s}).count(),
        1);
    // An empty list matches nothing instead of breaking the SQL, typed lists and sets work like a
    // QVariantList, and a lone value counts as a list of one, even as text against an integer
    // column.
    const std::pair<QVariant, int> lists[] = {{QVariantList(), 0},
                                              {QVariant::fromValue(QList<qint64>{1, 2}), 2},
                                              {QVariant::fromValue(QSet<int>{2, 3}), 2},
                                              {u"1"_s, 1}};
    for (const auto& [values, found] : lists)
        EXPECT_EQ(UVFSQuery(song).where(u"plays IN (?)"_s, {values}).count(), found) << values.typeName();
    EXPECT_EQ(
        query.orderOn(u"plays"_s, UVFSQuery::Descending).offset(1).limit(1).fetch().at(0)->value(u"plays"_s),
        2);

    // The trigger lets the database itself refuse one insert, so the failure comes in the middle
    // of a commit.
    const auto refusal =
        song.database().execUpdate(u"CREATE TRIGGER refuse BEFORE INSERT ON Song WHEN NEW.title = 'bad' "
                                   "BEGIN SELECT RAISE(ABORT, 'bad'); END"_s);
    EXPECT_FALSE(refusal.error);
    context.insertObject(make(song, u"bad"_s));
    context.insertObject(make(song, u"good"_s));
    // One refused object makes the commit report failure but does not take the other with it:
    // three earlier songs and "good" make 4.
    EXPECT_FALSE(context.commit());
    EXPECT_EQ(UVFSQuery(song).count(), 4);
}

TEST_F(MappingTest, ContextDecidesForItsObjects) {
    const auto first = make(song, u"first"_s);
    const auto second = make(song, u"second"_s);
    {
        UVFSObjectContext context;
        UVFSObjectContext other;
        // Inserting first again adds no second entry but moves it to the end, which gives the
        // order second, first.
        for (const auto& object : {first, second, first})
            context.insertObject(object);
        EXPECT_THAT(context.objects(), testing::ElementsAre(second, first));
        // While a context holds an object, its own save() is refused; the row is written by the
        // commit.
        EXPECT_FALSE(first->save());
        EXPECT_TRUE(context.commit());
        EXPECT_EQ(UVFSQuery(song).count(), 2);

        // The removal is refused as an immediate step but remembered: both rows are still there
        // until the next commit deletes this one.
        EXPECT_FALSE(first->remove());
        // An object belongs to one context at a time, so entering another one takes it out of the
        // first.
        other.insertObject(second);
        EXPECT_FALSE(context.containsObject(second));
        EXPECT_EQ(UVFSQuery(song).count(), 2);
        EXPECT_TRUE(context.commit());
        EXPECT_FALSE(first->isStored());
        EXPECT_EQ(UVFSQuery(song).fetchIntoContext(context).size(), 1u);
        EXPECT_EQ(context.objects().size(), 2u);
    }
    EXPECT_TRUE(first->save()); // the contexts are gone
    EXPECT_TRUE(UVFSObject::removeAll({first, second}));
    EXPECT_EQ(UVFSQuery(song).count(), 0);
}

TEST_F(MappingTest, AnEmptyDateIsNone) {
    const auto object = make(song, u"undated"_s);
    object->setValue(u"added"_s, QDateTime());
    ASSERT_TRUE(object->save());
    EXPECT_FALSE(UVFSObject::withId(song, object->id())->value(u"added"_s).isValid());
    // IS and not =, because in SQL a comparison with NULL by = is never true. An invalid date has
    // to be bound as NULL for this row to match.
    EXPECT_EQ(UVFSQuery(song).where(u"added IS ?"_s, {QDateTime()}).count(), 1);
}

TEST_F(MappingTest, ThreadsShareAnObject) {
    const auto object = make(song, u"shared"_s);
    // Both threads write and read the title at once. Each ends with 19999, so the final value is
    // the same whichever finishes last.
    const auto write = [&](const QString& property) {
        for (int i = 0; i < 20'000; ++i) {
            object->setValue(property, QString::number(i));
            EXPECT_FALSE(object->value(u"title"_s).toString().isEmpty());
        }
    };
    auto other = std::async(std::launch::async, write, u"title"_s);
    write(u"title"_s);
    other.wait();
    EXPECT_EQ(object->value(u"title"_s), u"19999"_s);
}

TEST_F(MappingTest, GroupsAndFetchesInTheBackground) {
    const auto record = make(album, u"record"_s);
    for (const char* title : {"a", "b", "c"}) {
        const auto object = make(song, QString(title));
        // "b" stays without an album. It must form no group of its own, which leaves one group of
        // two songs.
        if (*title != 'b')
            object->setRelated(u"album"_s, record);
        ASSERT_TRUE(object->save());
    }
    const auto groups = UVFSQuery(song).groupBy(u"album"_s);
    ASSERT_EQ(groups.size(), 1u);
    EXPECT_EQ(groups.front().second.size(), 2u);
    // The block refers to this local from another thread; waiting for its result below keeps the
    // test from leaving before the block has run.
    std::promise<size_t> found;
    UVFSQuery(song).where(u"album = ?"_s, {QVariant::fromValue(record)}).asyncFetch([&](const auto& objects) {
        found.set_value(objects.size());
    });
    EXPECT_EQ(found.get_future().get(), 2u);
    EXPECT_TRUE(song.clearRecords());
    EXPECT_EQ(UVFSQuery(song).count(), 0);
}

TEST_F(MappingTest, KeepsEveryTypeOfItsOwnAndItsParent) {
    const UVFSEntity file(
        u"File"_s, {{u"title"_s}, {u"bytes"_s, UVFSProperty::Data}, {u"count"_s, UVFSProperty::Integer}},
        {.module = u"mapping"_s, .uniqueProperties = {u"title"_s}});
    // Names no module and takes it, with title, bytes and the unique title, from its parent. It
    // declares count anew as Number: the 0.5 below would not survive in the parent's integer.
    const UVFSEntity cover(u"Cover"_s,
                           {{u"isLarge"_s, UVFSProperty::Boolean},
                            {u"picture"_s, UVFSProperty::Image},
                            {u"address"_s, UVFSProperty::Archived},
                            {u"count"_s, UVFSProperty::Number}},
                           {.parent = &file});
    QImage picture(2, 2, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // The bytes begin with a zero and carry their length, so data treated as a C string would come
    // back empty.
    const std::pair<QString, QVariant> values[] = {
        {u"title"_s, u"a"_s},    {u"bytes"_s, QByteArray("\0\1", 2)},      {u"isLarge"_s, true},
        {u"picture"_s, picture}, {u"address"_s, QUrl(u"http://host/a"_s)}, {u"count"_s, 0.5}};
    UVFSObject object(cover);
    for (const auto& [name, value] : values)
        object.setValue(name, value);
    ASSERT_TRUE(object.save());
    const auto found = UVFSObject::withId(cover, object.id());
    ASSERT_TRUE(found);
    for (const auto& [name, value] : values)
        EXPECT_EQ(found->value(name), value) << name.toStdString();
    EXPECT_FALSE(make(cover, u"a"_s)->save()) << "the title is unique here too";
    EXPECT_TRUE(make(file, u"a"_s)->save()) << "another table";
    EXPECT_EQ(UVFSObject(cover).value(u"isLarge"_s).toBool(), false);
}

TEST_F(MappingTest, WidensTables) {
    auto db = UVFSDatabaseManager::sharedManager().databaseForModule(u"mapping"_s);
    // Laid by hand before the entity is first used: it has a column the entity does not know and
    // lacks the one it declares.
    const auto earlier =
        db.execBatchUpdate(u"CREATE TABLE Wide (Id INTEGER PRIMARY KEY AUTOINCREMENT, old TEXT);"
                           "INSERT INTO Wide VALUES(1, 'kept')"_s);
    EXPECT_FALSE(earlier.error);
    const UVFSEntity wide(u"Wide"_s, {{u"fresh"_s, UVFSProperty::Number, 7}}, {.module = u"mapping"_s});
    const auto object = UVFSObject::withId(wide, 1);
    ASSERT_TRUE(object);
    // The row is older than the column, so it shows the default of the property.
    EXPECT_EQ(object->value(u"fresh"_s), 7);
    object->setValue(u"fresh"_s, 8);
    ASSERT_TRUE(object->save());
    auto rows = db.execQuery(u"SELECT * FROM Wide"_s).resultSet;
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(rows.resultDictionary(), (QVariantMap{{u"Id"_s, 1}, {u"old"_s, u"kept"_s}, {u"fresh"_s, 8}}));
}

TEST_F(MappingTest, TableOfARolledBackTransactionIsMadeAgain) {
    const UVFSEntity late(u"Late"_s, {{u"title"_s}}, {.module = u"mapping"_s});
    // Must outlive the transaction's block. The destructor of a future from std::async waits for
    // its thread, and that thread waits for the transaction: inside the block this would be a
    // deadlock.
    std::future<void> other;
    const auto result = song.database().inTransaction([&](UlvoDB&, bool& rollback) {
        other = std::async(std::launch::async, [&] { late.database(); }); // waits for the end of this one
        EXPECT_EQ(other.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
        // This save makes the table inside the transaction, and the rollback takes the table away
        // with the row. The mapping must not go on believing that it exists.
        EXPECT_TRUE(make(late, u"lost"_s)->save());
        rollback = true;
    });
    EXPECT_FALSE(result.error);
    other.wait();
    EXPECT_TRUE(make(late, u"kept"_s)->save());
    EXPECT_EQ(UVFSQuery(late).count(), 1);
}

TEST_F(MappingTest, CopiesTablesOfAnotherFile) {
    const QString path = TestHome::path() + "/earlier.sqlite";
    // Song has a column too many and no plays, Album has no Id: columns are to be matched by name,
    // and missing ones filled in.
    const auto earlier = UlvoDB(path, 1).execBatchUpdate(
        u"CREATE TABLE Song (Id INTEGER, title TEXT, gone TEXT);"
        "INSERT INTO Song VALUES(9, 'old one', 'x');"
        "CREATE TABLE Album (title TEXT); INSERT INTO Album VALUES('old album')"_s);
    EXPECT_FALSE(earlier.error);
    std::vector<std::pair<bool, double>> calls;
    const auto progress = [&](bool finished, double done) { calls.emplace_back(finished, done); };
    // A file that does not exist counts as success with nothing to do, so progress is not called.
    EXPECT_TRUE(UVFSMigrator::migrateFromDatabaseFile(path + "x", {&song}, progress));
    EXPECT_TRUE(calls.empty());
    EXPECT_TRUE(UVFSMigrator::migrateFromDatabaseFile(path, {&song, &album}, progress));
    // Progress is told after each entity as the share done: 1 of 2 gives 0.5, and 2 of 2 gives 1.0
    // together with the finished flag.
    EXPECT_THAT(calls, testing::ElementsAre(std::pair(false, 0.5), std::pair(true, 1.0)));
    EXPECT_EQ(UVFSObject::withId(song, 9)->value(u"title"_s), u"old one"_s);
    EXPECT_EQ(UVFSObject::withId(song, 9)->value(u"plays"_s), 0);
    EXPECT_EQ(UVFSQuery(album).count(), 1);
}

TEST_F(MappingTest, OnlyAValueCanBeTaken) {
    const UVFSEntity ranked(u"Ranked"_s, {{u"rank"_s, UVFSProperty::Integer}},
                            {.module = u"mapping"_s, .uniqueProperties = {u"rank"_s}});
    // A unique property without a value clashes with nothing, as NULLs do not in a unique index of
    // SQLite.
    EXPECT_TRUE(UVFSObject(ranked).save());
    EXPECT_TRUE(UVFSObject(ranked).save()) << "neither has a rank";
    UVFSObject object(ranked);
    object.setId(1); // another one's
    // The save has to be refused rather than replace the row that already bears this id.
    object.setValue(u"rank"_s, 0);
    EXPECT_FALSE(object.save());
}

} // namespace
