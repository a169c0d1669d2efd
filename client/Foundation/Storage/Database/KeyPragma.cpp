/*
 * Recognises a statement that gives or changes the key by one pattern and takes the key's bytes
 * out of it.
 */
#include "KeyPragma.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

std::optional<KeyPragma> KeyPragma::parse(const QString& sql) {
    if (!QStringView(sql).trimmed().startsWith("pragma"_L1, Qt::CaseInsensitive))
        return {};
    static const QRegularExpression form(
        uR"re(^\s*pragma\s+(?:main\s*\.\s*)?(hex)?(re)?key\s*[=(]\s*(?:'((?:[^']|'')*)'|"([^"]*)"|([\w-]+))\s*\)?\s*;?\s*$)re"_s,
        QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(sql);
    if (!match.hasMatch())
        return {};
    // Only one of the three ways to write the key can match, so the other captures add nothing;
    // 'it''s' gives it's.
    const QByteArray text =
        (match.captured(3).replace("''"_L1, "'"_L1) + match.captured(4) + match.captured(5)).toUtf8();
    // These make 40 bytes.
    constexpr int hexDigits = 80; // more are ignored
    return KeyPragma{match.hasCaptured(2),
                     match.hasCaptured(1) ? QByteArray::fromHex(text.left(hexDigits)) : text};
}
