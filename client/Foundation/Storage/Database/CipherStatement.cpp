/*
 * Lends out prepared statements, fills in their values and takes them back for reuse.
 * CipherDatabase::prepare() removes a statement from idleStatements_ when it lends it, so two live
 * loans never share a handle. After bind() and any number of steps, close() or the destructor
 * resets the statement and files it under its SQL text again. That touches the owning connection,
 * which therefore has to live longer.
 */
#include "CipherDatabase.h"

#include <sqlite3.h>

namespace {

// More texts than this are a sign of values written into them.
constexpr int keptStatements = 64;

int bindText(sqlite3_stmt* statement, int position, const QString& text) {
    const QByteArray utf8 = text.toUtf8();
    // The engine has to copy the bytes at once, since `utf8` is gone on return.
    return sqlite3_bind_text64(statement, position, utf8.constData(), utf8.size(), SQLITE_TRANSIENT,
                               SQLITE_UTF8);
}

int bindValue(sqlite3_stmt* statement, int position, const QVariant& value) {
    const int type = value.typeId();
    switch (type) {
    case QMetaType::UnknownType:
    case QMetaType::Nullptr:
        return sqlite3_bind_null(statement, position);
    case QMetaType::Bool:
    case QMetaType::Char:
    case QMetaType::SChar:
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::LongLong:
        return sqlite3_bind_int64(statement, position, value.toLongLong());
    case QMetaType::ULong:
    case QMetaType::ULongLong: // above the signed range the bits are kept
        // For example, 18446744073709551615 is stored as -1.
        return sqlite3_bind_int64(statement, position, qint64(value.toULongLong()));
    case QMetaType::Float:
    case QMetaType::Double:
        return sqlite3_bind_double(statement, position, value.toDouble());
    case QMetaType::QByteArray: {
        const auto& bytes = *static_cast<const QByteArray*>(value.constData());
        // Null becomes NULL, while an empty array that isn't null becomes a blob of length 0.
        if (bytes.isNull())
            return sqlite3_bind_null(statement, position);
        return sqlite3_bind_blob64(statement, position, bytes.constData(), bytes.size(), SQLITE_TRANSIENT);
    }
    case QMetaType::QString: {
        const auto& text = *static_cast<const QString*>(value.constData());
        return text.isNull() ? sqlite3_bind_null(statement, position) : bindText(statement, position, text);
    }
    }
    // Enumerations have type ids of their own, which no case above catches. As text a registered
    // one could be stored by its name instead of its number.
    if (value.metaType().flags() & QMetaType::IsEnumeration)
        return sqlite3_bind_int64(statement, position, value.toLongLong());
    return bindText(statement, position, value.toString());
}

} // namespace

CipherStatement::CipherStatement(CipherDatabase* owner, QString sql, sqlite3_stmt* handle)
    : owner_(owner), sql_(std::move(sql)), handle_(handle) {}

CipherStatement::CipherStatement(CipherStatement&& other) noexcept
    : owner_(other.owner_), sql_(std::move(other.sql_)), handle_(std::exchange(other.handle_, nullptr)) {}

// The loan held so far moves into `other` and goes back when that is destroyed; in prepare() this
// is a temporary, so at once.
CipherStatement& CipherStatement::operator=(CipherStatement&& other) noexcept {
    std::swap(owner_, other.owner_);
    std::swap(sql_, other.sql_);
    std::swap(handle_, other.handle_);
    return *this;
}

int CipherStatement::bind(const QVariantList& values) {
    if (values.size() != sqlite3_bind_parameter_count(handle_))
        return DatabaseArgumentError;
    for (int i = 0; i < values.size(); ++i)
        if (const int code = bindValue(handle_, i + 1, values[i]))
            return code;
    return SQLITE_OK;
}

int CipherStatement::bind(const QVariantMap& values) {
    if (values.isEmpty() || values.size() != sqlite3_bind_parameter_count(handle_))
        return DatabaseArgumentError;
    for (auto value = values.cbegin(); value != values.cend(); ++value) {
        // A name that the statement lacks gets index 0, which the engine refuses with 25. As map
        // keys are distinct, equal counts and no missing name mean that no parameter stays
        // unbound. A name used twice in the text counts once.
        const QByteArray name = ':' + value.key().toUtf8();
        if (const int code = bindValue(handle_, sqlite3_bind_parameter_index(handle_, name), *value))
            return code;
    }
    return SQLITE_OK;
}

int CipherStatement::step() {
    return sqlite3_step(handle_);
}

void CipherStatement::close() {
    sqlite3_stmt* statement = std::exchange(handle_, nullptr);
    if (!statement)
        return;
    // A SELECT that wasn't read to its end holds its read transaction until this reset. Bindings
    // survive a reset, so they are cleared separately.
    sqlite3_reset(statement);
    sqlite3_clear_bindings(statement);
    auto& idle = owner_->idleStatements_;
    // Of two loans with the same text, the first to return is kept and the second finalized.
    if (idle.size() < keptStatements && !idle.contains(sql_))
        idle.insert(sql_, statement);
    else
        sqlite3_finalize(statement);
}
