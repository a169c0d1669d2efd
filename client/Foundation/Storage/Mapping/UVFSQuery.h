#pragma once

#include "UVFSObject.h"

// Finds stored objects of one entity:
//
//     UVFSQuery query(song);
//     query.where(u"album.title = ? AND year IN (?)"_s, {title, years}).orderOn(u"Song.title"_s);
//     for (const auto& found : query.fetch())
//
// Clauses are SQL. The name of a related object's property leads to that object's
// columns; where both tables have a column, write the entity's name before it.
// Each "?" takes the next value; a list becomes as many values as it has, a
// UVFSObject::Pointer its Id.
class UVFSQuery {
public:
    enum Order { Ascending, Descending };

    explicit UVFSQuery(const UVFSEntity& entity) : entity_(entity) {}
    UVFSQuery& where(const QString& condition, const QVariantList& values = {});
    UVFSQuery& orderOn(const QString& column, Order order = Ascending);
    UVFSQuery& limit(int count);
    UVFSQuery& offset(int count);

    // Failures are logged and read as nothing found.
    using Objects = std::vector<UVFSObject::Pointer>;
    Objects fetch() const;
    Objects fetchIntoContext(UVFSObjectContext& context) const;
    void asyncFetch(std::function<void(Objects)> callback) const; // called in the background
    // Fetched objects by their value of a property, without those that have none.
    std::vector<std::pair<QVariant, Objects>> groupBy(const QString& property) const;
    qint64 count() const;
    double sum(const QString& column) const;
    QVariantList distinct(const QString& column) const;

private:
    UlvoDBResultSet run(const QString& columns) const;

    const UVFSEntity& entity_;
    QString condition_;
    QVariantList arguments_;
    QString order_;
    int maximum_ = -1;
    int skipped_ = 0;
};
