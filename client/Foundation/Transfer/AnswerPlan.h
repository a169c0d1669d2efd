#pragma once

#include <QByteArray>

// What to do with an answer, decided from its head alone.
struct AnswerPlan {
    enum Action {
        Append,      // the rest, from the byte that was asked for
        StartAfresh, // the whole file
        Complete,    // there is no rest: all is here
        AskForWhole, // useless as a rest: ask again, without a range
        NoFile,      // the service has something else to say
    };
    Action action;
    qint64 expected = -1; // bytes of the whole file, -1: not told
};

struct AnswerHead {
    int status = 0;
    QByteArray contentRange;
    qint64 length = -1;   // Content-Length, -1 without one
    QByteArray validator; // the version, empty when the service doesn't tell
};

// `asked`: the first byte of the range in the request, 0 without one, of the
// version `known`.
AnswerPlan planAnswer(const AnswerHead& head, qint64 asked, const QByteArray& known);
