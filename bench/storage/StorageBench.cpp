// The database facade beside the engine used directly, and the memory front of
// the settings. Everything lies in a temporary folder.

#include "Storage/Database/UlvoDB.h"
#include "Storage/LQStorage.h"

#include <sqlite3.h>

#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <random>

using namespace Qt::StringLiterals;

namespace {

// Times inserting and reading the same rows in three ways: through SQLite's own calls, through the
// facade, and through the facade with a key. The ways take turns in each round, on a new database
// file every time, and the best time of each part is kept. Afterwards one setting is read a
// million times. A way that fails returns the huge default times, which can't win against a
// measured one.
constexpr int rows = 100'000;
constexpr int rounds = 7;

const auto create = "CREATE TABLE song(id INTEGER PRIMARY KEY, name TEXT, duration INTEGER)";
const auto insert = "INSERT INTO song VALUES(?, ?, ?)";
const auto select = "SELECT name, duration FROM song WHERE id = ?";

// Starts so high that the first real result replaces it.
struct Times {
    double insert = 1e9;
    double read = 1e9;

    // The two parts are kept apart: 120 and 80 ms followed by 110 and 90 ms leave 110 and 80.
    void keepBest(const Times& other) {
        insert = std::min(insert, other.insert);
        read = std::min(read, other.read);
    }
};

// Processor time: other programs don't count.
template <class Work>
double milliseconds(Work work) {
    // Counts the processor time of the whole process, its other threads included, but not time
    // spent asleep or waiting for the disk.
    const std::clock_t begin = std::clock();
    work();
    return double(std::clock() - begin) * 1000 / CLOCKS_PER_SEC;
}

QString nameOf(int id) {
    return u"the name of song %1"_s.arg(id);
}

std::vector<int> shuffledIds() {
    std::vector<int> ids(rows);
    std::iota(ids.begin(), ids.end(), 0);
    // A fixed seed gives the same order to all three ways. Shuffled, the rows don't simply go in
    // at the end of the table.
    std::ranges::shuffle(ids, std::mt19937(1));
    return ids;
}

Times direct(const QString& path, const std::vector<int>& ids) {
    sqlite3* db = nullptr;
    sqlite3_open(path.toUtf8(), &db);
    const auto run = [&](const char* sql) { sqlite3_exec(db, sql, nullptr, nullptr, nullptr); };
    run("PRAGMA journal_mode=WAL");
    run(create);
    Times times;
    sqlite3_stmt* statement = nullptr;
    times.insert = milliseconds([&] {
        // One transaction around all rows, as in facade(); a commit for each row would outweigh
        // what is compared.
        run("BEGIN");
        sqlite3_prepare_v2(db, insert, -1, &statement, nullptr);
        for (const int id : ids) {
            const QByteArray name = nameOf(id).toUtf8();
            sqlite3_bind_int(statement, 1, id);
            // SQLite takes a copy, since the binding outlasts sqlite3_reset() and name doesn't
            // outlast the iteration.
            sqlite3_bind_text(statement, 2, name.constData(), int(name.size()), SQLITE_TRANSIENT);
            sqlite3_bind_int(statement, 3, id % 300);
            sqlite3_step(statement);
            sqlite3_reset(statement);
        }
        sqlite3_finalize(statement);
        run("COMMIT");
    });
    // Uses what was read, so the work can't be dropped, and stays zero if no row was found.
    qint64 sum = 0;
    times.read = milliseconds([&] {
        sqlite3_prepare_v2(db, select, -1, &statement, nullptr);
        for (const int id : ids) {
            sqlite3_bind_int(statement, 1, id);
            sqlite3_step(statement);
            sum += QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0))).size();
            sum += sqlite3_column_int(statement, 1);
            sqlite3_reset(statement);
        }
        sqlite3_finalize(statement);
    });
    sqlite3_close(db);
    return sum > 0 ? times : Times();
}

Times facade(const QString& path, const QString& key, const std::vector<int>& ids) {
    UlvoDB db(path, 1, key);
    // Outside the timing, like the opening of the database, as in direct().
    bool stored = !db.execUpdate(create).error;
    Times times;
    times.insert = milliseconds([&] {
        const auto result = db.inTransaction([&](UlvoDB& inner, bool&) {
            const QString sql = insert;
            // No short cut: &= runs the remaining inserts after an error too, and one error is
            // enough to discard the times.
            for (const int id : ids)
                stored &= !inner.execUpdate(sql, {id, nameOf(id), id % 300}).error;
        });
        stored &= !result.error;
    });
    qint64 sum = 0;
    times.read = milliseconds([&] {
        const QString sql = select;
        for (const int id : ids) {
            auto found = db.execQuery(sql, {id}).resultSet;
            found.next();
            sum += found.stringForColumnIndex(0).size() + found.intForColumnIndex(1);
        }
    });
    return stored && sum > 0 ? times : Times();
}

// In brackets the multiple of the reference: 300 ms against 200 ms prints 1.50.
void print(const char* what, const Times& times, const Times& reference) {
    std::printf("%-16s  %6.1f ms (%.2f)   %6.1f ms (%.2f)\n", what, times.insert,
                times.insert / reference.insert, times.read, times.read / reference.read);
}

} // namespace

int main() {
    const QTemporaryDir folder;
    // Before the first use of LQStorage, so that the settings go to the temporary folder too.
    qputenv("XDG_DATA_HOME", folder.path().toUtf8());
    const std::vector<int> ids = shuffledIds();
    Times engine;
    Times plain;
    Times keyed;
    for (int round = 0; round < rounds; ++round) {
        // A new name for each round, since CREATE TABLE fails where the table already exists.
        const QString path = folder.filePath(QString::number(round));
        engine.keepBest(direct(path + "engine", ids));
        plain.keepBest(facade(path + "plain", {}, ids));
        keyed.keepBest(facade(path + "keyed", u"a key of enough length"_s, ids));
    }
    std::printf("%d rows, best of %d  inserted             read one by one\n", rows, rounds);
    print("engine alone", engine, engine);
    print("facade", plain, engine);
    print("facade with key", keyed, engine);

    auto settings = LQStorage::storageForName(u"settings"_s);
    const QString key = u"player.play"_s;
    settings.setObject(12345, key);
    int sum = 0;
    // Milliseconds for a million reads are nanoseconds for one: 25 ms in all means 25 ns each.
    const double reading = milliseconds([&] {
        for (int i = 0; i < 1'000'000; ++i)
            sum += settings.objectForKey(key).toInt();
    });
    std::printf("one setting from memory: %.0f ns\n", sum ? reading : 0);
}
