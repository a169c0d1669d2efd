#include "UVFSObject.h"

#include "UVFSQuery.h"
#include "UVFSValue.h"

using namespace Qt::StringLiterals;

UVFSObject::UVFSObject(const UVFSEntity& entity) : entity(entity) {
    for (const UVFSProperty& property : entity.properties)
        if (property.defaultValue.isValid())
            values_.insert(property.name, property.defaultValue);
}

UVFSObject::Pointer UVFSObject::withId(const UVFSEntity& entity, qint64 id) {
    const auto found = UVFSQuery(entity).where(u"%1.Id = ?"_s.arg(entity.name), {id}).limit(1).fetch();
    return found.empty() ? nullptr : found.front();
}

QVariant UVFSObject::value(const QString& property) const {
    return values_.value(property);
}

void UVFSObject::setValue(const QString& property, const QVariant& value) {
    if (entity.property(property))
        values_.insert(property, value);
}

UVFSObject::Pointer UVFSObject::related(const QString& property) {
    const UVFSProperty* declared = entity.property(property);
    if (!declared || !declared->target)
        return nullptr;
    Pointer& object = objects_[property];
    if (const qint64 id = values_.value(property).toLongLong(); !object && id)
        object = withId(*declared->target, id);
    return object;
}

void UVFSObject::setRelated(const QString& property, Pointer object) {
    values_.insert(property, object && object->id() ? QVariant(object->id()) : QVariant());
    objects_.insert(property, std::move(object));
}

bool UVFSObject::isUnique() const {
    const QStringList& names = entity.options.uniqueProperties;
    if (names.isEmpty())
        return true;
    QVariantList arguments;
    for (const QString& name : names)
        arguments << UVFSValue::toColumn(*entity.property(name), values_.value(name));
    const QString condition = names.join(" = ? AND "_L1) + " = ? AND Id != ?"_L1;
    return UVFSQuery(entity).where(condition, arguments << key_).count() == 0;
}

bool UVFSObject::save() {
    if (!isUnique()) {
        qWarning().noquote() << "UlvoVfsORM - save出错，属性唯一性冲突";
        return false;
    }
    if (context_) {
        qWarning().noquote() << "UlvoVfsORM - 有context的元对象需要使用context进行commit";
        return false;
    }
    Visited visited;
    return write(visited);
}

bool UVFSObject::write(Visited& visited) {
    visited.insert(this);
    bool complete = true;
    for (auto object = objects_.cbegin(); object != objects_.cend(); ++object) {
        if (!*object)
            continue;
        if (!visited.contains(object->get()))
            complete &= (*object)->write(visited);
        // Of two new objects that refer to each other, the first has no key yet.
        values_.insert(object.key(), (*object)->key_ ? QVariant((*object)->key_) : QVariant());
    }

    QStringList columns{u"Id"_s};
    QStringList updates;
    QVariantList arguments{key_ ? QVariant(key_) : QVariant()};
    for (const UVFSProperty& property : entity.properties) {
        columns << property.name;
        updates << property.name + " = excluded."_L1 + property.name;
        arguments << UVFSValue::toColumn(property, values_.value(property.name));
    }
    // Columns of properties that the entity no longer has keep their values.
    const QString sql = u"INSERT INTO %1 (%2) VALUES (%3?) ON CONFLICT(Id) DO %4"_s.arg(
        entity.name, columns.join(u", "), u"?, "_s.repeated(columns.size() - 1),
        updates.isEmpty() ? u"NOTHING"_s : "UPDATE SET "_L1 + updates.join(u", "));
    const auto result = entity.database().execUpdate(sql, arguments);
    if (result.error) {
        qWarning().noquote() << "UlvoVfsORM - 数据插入错误 ：" << result.error->message;
        return false;
    }
    if (!key_)
        key_ = qint64(result.lastInsertRowId);
    stored_ = true;
    return complete;
}

bool UVFSObject::remove() {
    if (!context_)
        return removeRow();
    markedForDeletion_ = true;
    return false;
}

bool UVFSObject::removeAll(const std::vector<Pointer>& objects) {
    if (objects.empty())
        return true;
    bool complete = true;
    const auto result = objects.front()->entity.database().inTransaction([&](UlvoDB&, bool&) {
        for (const Pointer& object : objects)
            complete &= object->remove() || object->context_;
    });
    return complete && !result.error;
}

bool UVFSObject::removeRow() {
    if (entity.database().execUpdate(u"DELETE FROM %1 WHERE Id = ?"_s.arg(entity.name), {key_}).error)
        return false;
    key_ = 0;
    stored_ = false;
    return true;
}

UVFSObjectContext::~UVFSObjectContext() {
    for (const auto& object : members_)
        object->context_ = nullptr;
}

void UVFSObjectContext::insertObject(const UVFSObject::Pointer& object) {
    if (!object)
        return;
    if (object->context_)
        object->context_->deleteObject(object);
    members_.push_back(object);
    object->context_ = this;
}

void UVFSObjectContext::deleteObject(const UVFSObject::Pointer& object) {
    if (object && std::erase(members_, object) > 0)
        object->context_ = nullptr;
}

bool UVFSObjectContext::containsObject(const UVFSObject::Pointer& object) const {
    return object && object->context_ == this;
}

bool UVFSObjectContext::commit() {
    if (members_.empty())
        return true;
    bool complete = true;
    const auto result = members_.front()->entity.database().inTransaction([&](UlvoDB&, bool&) {
        for (const auto& object : members_) {
            UVFSObject::Visited visited;
            complete &= object->markedForDeletion_ ? object->removeRow() : object->write(visited);
        }
    });
    return complete && !result.error;
}
