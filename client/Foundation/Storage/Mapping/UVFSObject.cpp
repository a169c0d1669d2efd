#include "UVFSObject.h"

#include "UVFSQuery.h"
#include "UVFSValue.h"

using namespace Qt::StringLiterals;

namespace {
constexpr auto key = "Id"_L1;
}

UVFSObject::UVFSObject(const UVFSEntity& entity) : entity(entity) {
    for (const UVFSProperty& property : entity.properties)
        if (property.defaultValue.isValid())
            values_.insert(property.name, property.defaultValue);
}

UVFSObject::Pointer UVFSObject::withId(const UVFSEntity& entity, qint64 id) {
    const auto found = UVFSQuery(entity).where(u"%1.Id = ?"_s.arg(entity.name), {id}).limit(1).fetch();
    if (!found.empty())
        return found.front();
    auto object = std::make_shared<UVFSObject>(entity);
    object->setId(id);
    return object;
}

QVariant UVFSObject::value(const QString& property) const {
    if (property == key)
        return keyValue();
    const std::lock_guard lock(mutex_);
    return values_.value(property);
}

void UVFSObject::setValue(const QString& property, const QVariant& value) {
    if (property == key)
        setId(value.toLongLong());
    const std::lock_guard lock(mutex_);
    if (entity.property(property))
        values_.insert(property, value);
}

QVariant UVFSObject::keyValue() const {
    const qint64 id = key_;
    return id ? QVariant(id) : QVariant();
}

UVFSObject::Pointer UVFSObject::related(const QString& property) {
    const UVFSProperty* declared = entity.property(property);
    if (!declared || !declared->target)
        return nullptr;
    {
        const std::lock_guard lock(mutex_);
        if (Pointer object = objects_.value(property))
            return object;
    }
    const qint64 id = value(property).toLongLong();
    Pointer object = id ? withId(*declared->target, id) : nullptr;
    if (!object || !object->isStored())
        return nullptr;
    const std::lock_guard lock(mutex_);
    return objects_[property] = std::move(object);
}

void UVFSObject::setRelated(const QString& property, Pointer object) {
    const UVFSProperty* declared = entity.property(property);
    if (!declared || !declared->target)
        return;
    const std::lock_guard lock(mutex_);
    values_.insert(property, object ? object->keyValue() : QVariant());
    objects_.insert(property, std::move(object));
}

bool UVFSObject::isUnique() const {
    const QStringList& names = entity.options.uniqueProperties;
    if (names.isEmpty())
        return true;
    QVariantList arguments;
    for (const QString& name : names) {
        const QVariant own = value(name); // none is equal to nothing, not even for a number
        arguments << (own.isValid() ? UVFSValue::toColumn(*entity.property(name), own) : own);
    }
    const QString condition = names.join(" = ? AND "_L1) + " = ? AND Id != ?"_L1;
    return UVFSQuery(entity).where(condition, arguments << (stored_ ? id() : 0)).count() == 0;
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
    const auto copyOf = [this](const auto& shared) {
        const std::lock_guard lock(mutex_);
        return shared;
    };
    const auto objects = copyOf(objects_);
    for (auto object = objects.cbegin(); object != objects.cend(); ++object) {
        if (!*object)
            continue;
        if (!visited.contains(object->get()))
            complete &= (*object)->write(visited);
        // Of two new objects that refer to each other, the first has no key yet.
        setValue(object.key(), (*object)->keyValue());
    }
    const QVariantMap values = copyOf(values_);

    QStringList columns{u"Id"_s};
    QStringList updates;
    QVariantList arguments{keyValue()};
    for (const UVFSProperty& property : entity.properties) {
        columns << property.name;
        updates << property.name + " = excluded."_L1 + property.name;
        arguments << UVFSValue::toColumn(property, values.value(property.name));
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
    if (entity.database().execUpdate(u"DELETE FROM %1 WHERE Id = ?"_s.arg(entity.name), {id()}).error)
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
