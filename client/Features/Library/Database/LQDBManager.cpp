#include "LQDBManager.h"

#include "Base/Core/LQLogFactory.h"
#include "Base/Utils/CopyFile.h"
#include "MusicSchema.h"
#include "Storage/Database/DatabaseError.h"
#include "Storage/Database/Rebuild.h"
#include "platform/DiskRoom.h"
#include "platform/Paths.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {
const QString flag = u"Default"_s;
}

LQDBManager& LQDBManager::sharedInstance() {
    static LQDBManager manager(dbPath());
    return manager;
}

QString LQDBManager::dbPath() {
    return platform::paths::clientApplicationSupport() + u"/DataBase/Music.sqlite"_s;
}

LQDBManager::LQDBManager(const QString& path) {
    QDir().mkpath(QFileInfo(path).path());
    wasRebuilt_ = QFile::exists(path) && QFile(path).size() == 0; // as a power cut can leave it
    const auto open = [&] {
        int failure = 0;
        database_ = UlvoDB(
            path, MusicSchema::version,
            [&](const std::optional<LQError>& error, UlvoDBSteps& steps, int oldVersion, int) {
                if (error) {
                    failure = int(error->code);
                    LQLog(flag, u"The music database can't be opened: "_s + error->message, LQLogError);
                } else {
                    oldVersion_ = oldVersion;
                    MusicSchema::complete(steps);
                    auto tables = steps.query(u"select name from sqlite_master where type = 'table'"_s);
                    while (tables.next())
                        LQLog(flag, tables.stringForColumnIndex(0));
                }
            });
        return failure;
    };
    if (isDamage(open()) && rebuildDatabase(path, MusicSchema::version, {}) == 0) {
        oldVersion_ = -1;
        wasRebuilt_ = true;
        open();
    }
    if (database_.isOpen())
        prepare();
    // On a full disk, a deleted song that plays leaves no room for its rows to go. That takes 20 KB, behind
    // all that the log holds already: it begins anew after 4 MB.
    platform::disk_room::keep(path + u"-wal"_s, 5 << 20);
}

void LQDBManager::prepare() {
    // A killed client loses nothing either way. Waiting for the disk with every song would
    // make imports fifty times slower; a power cut may cost the last seconds of one.
    if (const auto error = database_.execUpdate(u"pragma synchronous = normal"_s).error)
        LQLog(flag, u"The music database stays slow: "_s + error->message, LQLogWarn);
    // An earlier version could leave a file that carries the right version without being complete.
    if (oldVersion_ < 0)
        if (const auto error = database_.inTransaction(MusicSchema::complete).error)
            LQLog(flag, u"The music database stays incomplete: "_s + error->message, LQLogError);
}

void LQDBManager::flush() {
    flushToDisk(QFile::encodeName(dbPath() + u"-wal"_s).toStdString());
}

bool LQDBManager::repair() {
    int checks = 0;
    const auto error = database_.withRepair([&](UlvoDB& db) -> std::optional<LQError> {
        ++checks;
        auto answer = db.execQuery(u"pragma quick_check(1)"_s).resultSet;
        constexpr int damaged = 11; // the engine's code
        return answer.next() && answer.stringForColumnIndex(0) == "ok"_L1
                   ? std::nullopt
                   : std::optional(databaseError(damaged));
    });
    const bool repaired = checks > 1 && !error;
    if (repaired) {
        oldVersion_ = -1; // the new file may lack tables
        prepare();
    }
    return std::exchange(wasRebuilt_, false) || repaired;
}
