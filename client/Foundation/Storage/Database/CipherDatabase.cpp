#include "CipherDatabase.h"

#include "Storage/Cipher/CipherVfs.h"
#include "Storage/Cipher/PageCipher.h"
#include "Storage/Cipher/Rekey.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

// How long a connection waits for another process that writes.
constexpr int busyTimeoutMs = 2000;

// Pages that a connection may keep, in KiB: a large music library fits. With the
// engine's own 2 MiB, 100,000 scattered inserts into an encrypted table of 6 MiB
// take 40 % longer, and as many reads 15 %.
constexpr auto cacheSize = "PRAGMA cache_size=-8192";

// No client will ever count its schemas beyond this: it is damage.
constexpr int highestVersion = 255;

// The engine accepts the key and forgets it: what is secret would be stored in plain.
bool attachesWithKey(const QString& sql) {
    if (!QStringView(sql).trimmed().startsWith("attach"_L1, Qt::CaseInsensitive))
        return false;
    static const QRegularExpression key(uR"re(\bas\s+('[^']*'|"[^"]*"|\?|\w+)\s+key\b)re"_s,
                                        QRegularExpression::CaseInsensitiveOption);
    return key.match(sql).hasMatch();
}

// The engine gives its companion files the database's mode.
void createPrivateFile(const QString& path) {
    QFile file(path);
    if (!file.exists() &&
        file.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner))
        file.close();
}

} // namespace

std::unique_ptr<CipherDatabase> CipherDatabase::open(const QString& path, int version, const QByteArray& key,
                                                     std::optional<LQError>& error, Content content) {
    if (version < 1) {
        error = databaseError(DatabaseArgumentError);
        return nullptr;
    }
    // On a full disk there is no room for what connections share, and where nothing
    // can be written no place for it. Everything stored can be read all the same.
    for (const Access access : {Shared, Alone, ReadOnly}) {
        std::unique_ptr<CipherDatabase> database(new CipherDatabase(path, access));
        int code = database->setUp(version, key, content);
        if (code == SQLITE_OK)
            return database;
        if (code == SQLITE_ERROR) // nothing is wrong with the statements, so the schema can't be read
            code = SQLITE_CORRUPT;
        if (access != ReadOnly)
            error = database->error(code);
        const bool isUnwritable = code == SQLITE_CANTOPEN || code == SQLITE_READONLY;
        const bool isFull = code == SQLITE_IOERR || code == SQLITE_FULL;
        if ((!isFull && !isUnwritable) || !QFile::exists(path))
            break;
    }
    return nullptr;
}

CipherDatabase::CipherDatabase(const QString& path, Access wanted)
    : isInMemory_(path.compare(":memory:"_L1, Qt::CaseInsensitive) == 0),
      access_(isInMemory_ ? Alone : wanted) {
    // An absolute path can't be taken for a URI.
    const QString file = isInMemory_ ? u":memory:"_s : QFileInfo(path).absoluteFilePath();
    if (access_ == ReadOnly) {
        // The engine then leaves out the locks and the log, so there may be none.
        if (QFileInfo(file + "-wal").size() == 0)
            sqlite3_open_v2(QUrl::fromLocalFile(file).toEncoded().append("?immutable=1").constData(),
                            &handle_, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI | SQLITE_OPEN_NOMUTEX,
                            CipherVfs::name());
        return;
    }
    if (!isInMemory_)
        createPrivateFile(file);
    sqlite3_open_v2(file.toUtf8().constData(), &handle_,
                    SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, CipherVfs::name());
}

CipherDatabase::~CipherDatabase() {
    for (sqlite3_stmt* statement : std::as_const(idleStatements_))
        sqlite3_finalize(statement);
    [[maybe_unused]] const int code = sqlite3_close(handle_);
    Q_ASSERT(code == SQLITE_OK);
}

int CipherDatabase::setUp(int version, const QByteArray& key, Content content) {
    if (!handle_)
        return SQLITE_CANTOPEN;
    if (const int code = sqlite3_errcode(handle_)) // of the open
        return code;
    sqlite3_busy_timeout(handle_, busyTimeoutMs);
    if (!key.isEmpty())
        if (const int code = setKey(key))
            return code;
    if (!isInMemory_ && access_ == Alone)
        if (const int code = run("PRAGMA locking_mode=EXCLUSIVE"))
            return code;
    // Without this the engine reads nothing of a file that has lost its end.
    if (content == Remains)
        if (const int code = run("PRAGMA writable_schema=ON"))
            return code;
    const auto isReadOnly = [this] { return sqlite3_db_readonly(handle_, "main") == 1; };
    const bool isUnwritable = isReadOnly();
    if (const int code = checkVersion(version))
        return code;
    if (const int code = run(cacheSize))
        return code;
    if (isInMemory_ || access_ == ReadOnly)
        return SQLITE_OK;
    int code = useLog();
    if (code == SQLITE_FULL && access_ == Alone) // the file keeps its journal, and can be read
        code = SQLITE_OK;
    // By its own header only: no engine has written that.
    return !isUnwritable && isReadOnly() ? SQLITE_CORRUPT : code;
}

int CipherDatabase::useLog() {
    // The engine itself doesn't wait here when another process opens a new file too.
    const QDeadlineTimer deadline(busyTimeoutMs);
    int code = run("PRAGMA journal_mode=WAL");
    while (code == SQLITE_BUSY && !deadline.hasExpired()) {
        sqlite3_sleep(1);
        code = run("PRAGMA journal_mode=WAL");
    }
    return code;
}

int CipherDatabase::checkVersion(int version) {
    CipherStatement statement;
    if (const int code = prepare(u"PRAGMA user_version"_s, statement))
        return code;
    const int step = statement.step();
    if (step != SQLITE_ROW)
        return step == SQLITE_DONE ? SQLITE_OK : step;
    const int stored = sqlite3_column_int(statement.get(), 0);
    return stored <= version ? SQLITE_OK : stored > highestVersion ? SQLITE_CORRUPT : DatabaseVersionTooLow;
}

int CipherDatabase::run(const char* sql) {
    return sqlite3_exec(handle_, sql, nullptr, nullptr, nullptr);
}

int CipherDatabase::setKey(const QByteArray& key) {
    PageCodec* codec = CipherVfs::codec(handle_);
    if (!codec || key.isEmpty())
        return SQLITE_OK;
    auto pageKey = std::make_shared<const PageKey>(key);
    if (codec->read)
        return *codec->read == *pageKey ? SQLITE_OK : SQLITE_NOTADB;
    codec->setAll(std::move(pageKey));
    // Statement journals, sorters and VACUUM would put plain pages on the disk.
    return run("PRAGMA temp_store=MEMORY");
}

int CipherDatabase::reKey(const QByteArray& key) {
    for (sqlite3_stmt* statement : std::as_const(idleStatements_))
        sqlite3_finalize(statement);
    idleStatements_.clear();
    if (const int code = key.isEmpty() ? SQLITE_OK : run("PRAGMA temp_store=MEMORY"))
        return code;
    return changePassword(handle_, key);
}

int CipherDatabase::prepare(const QString& sql, CipherStatement& statement) {
    if (sql.isEmpty())
        return DatabaseArgumentError;
    if (attachesWithKey(sql))
        return DatabaseNotSupported;
    sqlite3_stmt* prepared = idleStatements_.take(sql);
    if (!prepared) {
        const QByteArray utf8 = sql.toUtf8();
        if (const int code = sqlite3_prepare_v3(handle_, utf8.constData(), int(utf8.size()),
                                                SQLITE_PREPARE_PERSISTENT, &prepared, nullptr))
            return code;
        if (!prepared) // nothing but blanks or a comment
            return SQLITE_MISUSE;
    }
    statement = CipherStatement(this, sql, prepared);
    return SQLITE_OK;
}

int CipherDatabase::update(const QString& sql, const QVariantList& values) {
    CipherStatement statement;
    if (const int code = prepare(sql, statement))
        return code;
    if (const int code = statement.bind(values))
        return code;
    const int code = statement.step();
    changes_ = sqlite3_changes64(handle_);
    return code == SQLITE_DONE ? SQLITE_OK : code == SQLITE_ROW ? SQLITE_ERROR : code;
}

int CipherDatabase::updateBatch(const QString& sql) {
    if (sql.isEmpty())
        return DatabaseArgumentError;
    const bool isNested = inTransaction();
    if (const int code = isNested ? run("SAVEPOINT batch") : begin())
        return code;
    const QByteArray utf8 = sql.toUtf8();
    qint64 sum = 0;
    for (const char* rest = utf8.constData(); *rest;) {
        sqlite3_stmt* statement = nullptr;
        int code = sqlite3_prepare_v2(handle_, rest, -1, &statement, &rest);
        if (code == SQLITE_OK)
            code = attachesWithKey(QString::fromUtf8(sqlite3_sql(statement)))
                       ? DatabaseNotSupported
                       : sqlite3_step(statement); // 21 when there is none
        sum += sqlite3_changes64(handle_);
        sqlite3_finalize(statement);
        if (code != SQLITE_DONE) {
            isNested ? void(run("ROLLBACK TO batch; RELEASE batch")) : rollback();
            return code;
        }
    }
    changes_ = sum;
    return isNested ? run("RELEASE batch") : commit();
}

QString CipherDatabase::pragma(const QString& question) {
    CipherStatement statement;
    if (prepare("PRAGMA "_L1 + question, statement) || statement.step() != SQLITE_ROW)
        return {};
    return QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement.get(), 0)));
}

int CipherDatabase::begin() {
    // At once for writing: a read that turns into a write can't wait for another process.
    return run("BEGIN IMMEDIATE");
}

int CipherDatabase::commit() {
    const int code = run("COMMIT");
    if (code != SQLITE_OK)
        rollback();
    return code;
}

void CipherDatabase::rollback() {
    if (inTransaction())
        run("ROLLBACK");
}

bool CipherDatabase::inTransaction() const {
    return !sqlite3_get_autocommit(handle_);
}

quint64 CipherDatabase::lastInsertRowId() const {
    return quint64(sqlite3_last_insert_rowid(handle_));
}

LQError CipherDatabase::error(int code) const {
    const bool engineKnows = handle_ && sqlite3_errcode(handle_) == code && code != SQLITE_OK;
    return databaseError(code, engineKnows ? QString::fromUtf8(sqlite3_errmsg(handle_)) : QString());
}
