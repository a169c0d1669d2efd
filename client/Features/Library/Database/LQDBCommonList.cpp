/*
 * Looks up the common_list row of a type and inserts it first when there is none, so the list it
 * returns carries the auto_id that the database gave it.
 */
#include "LQDBManager.h"
#include "LQDBRecords.h"

using namespace Qt::StringLiterals;

LQDBCommonList LQDBCommonList::commonListWithListType(Type type) {
    UlvoDB database = musicDatabase();
    const auto find = [&] {
        auto rows =
            database.execQuery(u"select * from common_list where list_type = ?"_s, {int(type)}).resultSet;
        return rows.next() ? rows.resultDictionary() : QVariantMap();
    };
    QVariantMap list = find();
    if (list.isEmpty()) {
        // In one statement, since another thread may want the same list.
        const auto made =
            database.execUpdate(u"insert into common_list(list_type) select ?1 where not exists "
                                "(select 1 from common_list where list_type = ?1)"_s,
                                {int(type)});
        // Reads again even if no row was added, since another thread's row serves as well.
        if (!made.error)
            list = find();
    }
    return LQDBCommonList(list);
}
