#include "UVFSMigrator.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

// The source is read inside the transaction, row by row.
bool copyTable(UlvoDB& source, const UVFSEntity& entity) {
    auto rows = source.execQuery(u"SELECT * FROM %1"_s.arg(entity.name)).resultSet;
    const auto result = entity.database().inTransaction([&](UlvoDBSteps& steps) {
        while (!steps.error() && rows.next()) {
            QStringList columns;
            QVariantList values;
            for (int i = 0; i < rows.columnCount(); ++i)
                if (const QString name = rows.columnNameForIndex(i);
                    name == "Id"_L1 || entity.property(name)) {
                    columns << name;
                    values << rows.objectForColumnIndex(i);
                }
            const QString places = QStringList(columns.size(), u"?"_s).join(u", ");
            steps.update(
                u"INSERT OR REPLACE INTO %1 (%2) VALUES (%3)"_s.arg(entity.name, columns.join(u", "), places),
                values);
        }
        if (const auto error = rows.lastError())
            steps.fail(*error);
    });
    return !result.error;
}

} // namespace

bool UVFSMigrator::migrateFromDatabaseFile(const QString& path, const QList<const UVFSEntity*>& entities,
                                           const std::function<void(bool, double)>& progress) {
    if (!QFile::exists(path))
        return true;
    UlvoDB source(path, 1);
    bool complete = source.isOpen();
    for (qsizetype done = 0; done < entities.size();) {
        complete &= copyTable(source, *entities[done++]);
        progress(done == entities.size(), double(done) / double(entities.size()));
    }
    return complete;
}
