#include "LQDBManager.h"

#include "Base/Core/LQLogFactory.h"
#include "MusicSchema.h"
#include "platform/Paths.h"

#include <QDir>

using namespace Qt::StringLiterals;

LQDBManager& LQDBManager::sharedInstance() {
    static LQDBManager manager(dbPath());
    return manager;
}

QString LQDBManager::dbPath() {
    return platform::paths::clientApplicationSupport() + u"/DataBase/Music.sqlite"_s;
}

LQDBManager::LQDBManager(const QString& path) {
    QDir().mkpath(QFileInfo(path).path());
    database_ =
        UlvoDB(path, MusicSchema::version,
               [this](const std::optional<LQError>& error, UlvoDBSteps& steps, int oldVersion, int) {
                   if (error)
                       return LQLog(u"Default"_s, u"The music database can't be opened: "_s + error->message,
                                    LQLogError);
                   oldVersion_ = oldVersion;
                   MusicSchema::complete(steps);
               });
    // An earlier version could leave a file that carries the right version without being complete.
    if (database_.isOpen() && oldVersion_ < 0)
        if (const auto error = database_.inTransaction(MusicSchema::complete).error)
            LQLog(u"Default"_s, u"The music database stays incomplete: "_s + error->message, LQLogError);
}
