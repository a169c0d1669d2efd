/*
 * Decides from the status, Content-Range and version whether an answer continues the bytes already
 * here, replaces them or is of no use.
 */
#include "AnswerPlan.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

AnswerPlan planAnswer(const AnswerHead& head, qint64 asked, const QByteArray& known) {
    // "bytes 100-199/200", "bytes 100-199/*", "bytes */200"
    static const QRegularExpression form(
        u"^\\s*bytes\\s+(?:(\\d{1,18})-(\\d{1,18})|\\*)/(?:(\\d{1,18})|\\*)\\s*$"_s,
        QRegularExpression::CaseInsensitiveOption);
    const auto range = form.match(QString::fromLatin1(head.contentRange));
    // Numbers have at most 18 digits in the form, so they fit into qint64.
    const qint64 total = range.hasCaptured(3) ? range.captured(3).toLongLong() : -1;

    if (head.status == 416 && asked > 0)
        return {total == asked ? AnswerPlan::Complete : AnswerPlan::AskForWhole, total};
    if (head.status < 200 || head.status > 299)
        return {AnswerPlan::NoFile};
    if (head.status != 206)
        return {AnswerPlan::StartAfresh, head.length};
    // Some services send the rest of another version all the same.
    const bool otherVersion = asked > 0 && !head.validator.isEmpty() && head.validator != known;
    if (otherVersion || !range.hasCaptured(1) || range.captured(1).toLongLong() != asked)
        return {asked > 0 ? AnswerPlan::AskForWhole : AnswerPlan::NoFile};
    // The range includes its last byte: 100-199 ends at 200, which also serves as the size when
    // the total is "*".
    const qint64 end = range.captured(2).toLongLong() + 1;
    return {asked > 0 ? AnswerPlan::Append : AnswerPlan::StartAfresh, total >= 0 ? total : end};
}
