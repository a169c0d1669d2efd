/*
 * Copies the script and puts a scheme, origin or folder right behind the quote of each import
 * whose name starts with a slash, ./ or ../, and leaves bare names alone.
 */
#include "ScriptImports.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QByteArray withFullImports(const QByteArray& script, const QUrl& url) {
    // import{a}from"./b.js"  import "/b.js"  import(`../${name}.js`)
    // but not Array.from("/b"), nor a style's @import "./b.css"
    static const QRegularExpression import(uR"((?<![.\w$@])(?:from|import\s*\(?)\s*["'`](?=(\.\.?/|//?)))"_s);
    const QString text = QString::fromLatin1(script); // byte by byte, whatever the characters
    const QString origin = url.toString(QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment);
    const QString folder = url.toString(QUrl::RemoveFilename | QUrl::RemoveQuery | QUrl::RemoveFragment);
    QString full;
    qsizetype end = 0;
    for (auto each = import.globalMatch(text); each.hasNext();) {
        const QRegularExpressionMatch match = each.next();
        // The lookahead keeps the name out of the match, so the copied text ends with the quote
        // and the prefix fits in between.
        full += QStringView(text).sliced(end, match.capturedEnd() - end);
        end = match.capturedEnd();
        const QStringView start = match.capturedView(1);
        full += start == "//"_L1 ? url.scheme() + u':' : start == "/"_L1 ? origin : folder;
    }
    full += QStringView(text).sliced(end);
    return full.toLatin1();
}
