/*
 * Turns a condition, an order and limits into one SELECT over an entity's table and reads the rows
 * back as objects, groups or plain values. The setters just store SQL text and arguments; nothing
 * is read until a fetching method calls run(), which assembles the statement, logs an error and
 * hands out the rows. fetch() makes objects of them, and fetchIntoContext(), asyncFetch() and
 * groupBy() build on it. count(), sum() and distinct() use the same clauses with other columns.
 */
#include "UVFSQuery.h"

#include "UVFSValue.h"

#include "platform/SerialQueue.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool isList(const QVariant& value) {
    // Texts and bytes would convert too, letter by letter.
    return value.typeId() != QMetaType::QString && value.typeId() != QMetaType::QByteArray &&
           value.canConvert<QVariantList>();
}

} // namespace

UVFSQuery& UVFSQuery::where(const QString& newCondition, const QVariantList& values) {
    condition_.clear();
    arguments_.clear();
    auto value = values.begin();
    for (const QChar character : newCondition) {
        condition_ += character;
        if (character != u'?' || value == values.end())
            continue;
        if (value->typeId() == QMetaType::QDateTime) {
            arguments_ << UVFSValue::dateToColumn(value->toDateTime());
        } else if (isList(*value)) {
            auto list = value->value<QVariantList>();
            if (list.isEmpty())
                list << QVariant(); // equal to nothing
            // A list of three turns "IN (?)" into "IN (?, ?, ?)": one mark is copied already, so
            // two are added. An empty list holds one null by now, so the count cannot go below
            // zero.
            condition_ += u", ?"_s.repeated(list.size() - 1);
            arguments_ += list;
        } else if (value->metaType() == QMetaType::fromType<UVFSObject::Pointer>()) {
            const auto object = value->value<UVFSObject::Pointer>();
            // An object without a key gives null, not 0, so that an equality test matches no row.
            arguments_ << (object && object->id() ? QVariant(object->id()) : QVariant());
        } else {
            arguments_ << *value;
        }
        ++value;
    }
    return *this;
}

UVFSQuery& UVFSQuery::orderOn(const QString& column, Order direction) {
    order_ = direction == Descending ? column + " DESC"_L1 : column;
    return *this;
}

UVFSQuery& UVFSQuery::limit(int count) {
    // Zero or less lifts the limit. SQLite reads LIMIT -1 as no limit, which run() needs because
    // OFFSET cannot stand without LIMIT.
    maximum_ = count > 0 ? count : -1;
    return *this;
}

UVFSQuery& UVFSQuery::offset(int count) {
    skipped_ = count;
    return *this;
}

UlvoDBResultSet UVFSQuery::run(const QString& columns) const {
    QString sql = u"SELECT %1 FROM %2"_s.arg(columns, entity_.name);
    for (const UVFSProperty& property : entity_.properties)
        if (property.target && (condition_ + u' ' + order_).contains(property.name + u'.')) {
            property.target->database(); // its table has to be there
            // The table is joined under the property's name, so two properties with the same
            // target stay apart. LEFT JOIN keeps the rows that refer to nothing.
            sql += u" LEFT JOIN %1 AS %2 ON %3.%2 = %2.Id"_s.arg(property.target->name, property.name,
                                                                 entity_.name);
        }
    if (!condition_.isEmpty())
        sql += " WHERE "_L1 + condition_;
    if (!order_.isEmpty())
        sql += " ORDER BY "_L1 + order_;
    if (maximum_ >= 0 || skipped_ > 0)
        sql += u" LIMIT %1 OFFSET %2"_s.arg(maximum_).arg(skipped_);
    auto result = entity_.database().execQuery(sql, arguments_);
    if (result.error)
        qWarning().noquote() << "UlvoVfsORM - 数据查询错误：" << result.error->message;
    return result.resultSet;
}

std::vector<UVFSObject::Pointer> UVFSQuery::fetch() const {
    std::vector<UVFSObject::Pointer> objects;
    // Takes the entity's own columns alone: a joined table has an Id too, and the lookups by name
    // below could not tell them apart.
    for (auto rows = run(entity_.name + ".*"_L1); rows.next();) {
        auto object = std::make_shared<UVFSObject>(entity_);
        object->key_ = rows.longForColumn(u"Id");
        object->stored_ = true;
        for (const UVFSProperty& property : entity_.properties)
            object->values_.insert(property.name,
                                   UVFSValue::fromColumn(property, rows.objectForColumn(property.name)));
        objects.push_back(std::move(object));
    }
    return objects;
}

UVFSQuery::Objects UVFSQuery::fetchIntoContext(UVFSObjectContext& context) const {
    Objects objects = fetch();
    for (const auto& object : objects)
        context.insertObject(object);
    return objects;
}

void UVFSQuery::asyncFetch(std::function<void(Objects)> callback) const {
    // The copy keeps later changes to this query out of the job, but it refers to the same entity,
    // which has to live until the job is done.
    platform::runInBackground([query = *this, callback = std::move(callback)] { callback(query.fetch()); });
}

std::vector<std::pair<QVariant, UVFSQuery::Objects>> UVFSQuery::groupBy(const QString& property) const {
    std::vector<std::pair<QVariant, Objects>> groups;
    for (auto& object : fetch()) {
        const QVariant value = object->value(property);
        if (!value.isValid())
            continue;
        // Groups stand in the order in which their values first appear: A, B, A gives A with two
        // objects, then B with one.
        auto group = std::ranges::find(groups, value, &std::pair<QVariant, Objects>::first);
        if (group == groups.end())
            group = groups.insert(group, {value, {}});
        group->second.push_back(std::move(object));
    }
    return groups;
}

qint64 UVFSQuery::count() const {
    auto rows = run(u"COUNT(*)"_s);
    return rows.next() ? rows.longForColumnIndex(0) : 0;
}

double UVFSQuery::sum(const QString& column) const {
    auto rows = run(u"SUM(%1)"_s.arg(column));
    return rows.next() ? rows.doubleForColumnIndex(0) : 0;
}

QVariantList UVFSQuery::distinct(const QString& column) const {
    QVariantList values;
    for (auto rows = run(u"DISTINCT %1"_s.arg(column)); rows.next();)
        values << rows.objectForColumnIndex(0);
    // DISTINCT gives a single null for a column that holds nothing else, which reads as no values
    // here. A null beside other values stays.
    if (values.size() == 1 && !values.front().isValid())
        values.clear();
    return values;
}
