#include "UVFSMigrator.h"

#include "UVFSValue.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

// The source is read inside the transaction, row by row.
bool copyTable(UlvoDB& source, const UVFSEntity& entity) {
    auto rows = source.execQuery(u"SELECT * FROM %1"_s.arg(entity.name)).resultSet;
    const auto result = entity.database().inTransaction([&](UlvoDBSteps& steps) {
        while (!steps.error() && rows.next()) {
            QStringList columns{u"Id"_s};
            QVariantList values{rows.objectForColumn(u"Id")};
            for (const UVFSProperty& property : entity.properties) {
                const QVariant value = rows.objectForColumn(property.name);
                columns << property.name;
                values << (value.isValid() ? value : UVFSValue::toColumn(property, value));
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
