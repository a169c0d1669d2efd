#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

// A statement that gives a database its key, or another one:
// "PRAGMA key = 'text'", "rekey", and "hexkey" and "hexrekey" with the key's
// bytes in hexadecimal. The engine itself knows none of them.
struct KeyPragma {
    bool changesKey = false; // else the key only has to be the right one
    QByteArray key;

    static std::optional<KeyPragma> parse(const QString& sql);
};
