#pragma once

#include "Song/LQCopyVariant.h"

#include <functional>

// Whether a song may be played or downloaded, from what its record says and
// who is signed in, and the dialogs that follow if it may not. Keeps no state;
// main thread only. Rights are LQCopyOperationCondition::Right.
class LQRights {
public:
    using Operation = LQCopyOperationCondition::Operation;

    // What the copy needs from anyone.
    static qint64 originalRightToUseCopy(const LQCopyRighting& song, qint64 quality, Operation operation);
    // What the service asks of this user; whether they have it is not looked at.
    static qint64 rightToUseCopy(const LQCopyRighting& song, qint64 quality, Operation operation);
    // What this user still lacks, at `quality` or at the best allowed one below
    // it, which `quality` then names. -1: no quality is allowed.
    static qint64 rightToUseCopyOfDegradableQuality(const LQCopyRighting& song, qint64& quality,
                                                    Operation operation);

    // Asks for sign-in, membership or payment as needed. `retry`: someone has just
    // signed in, so start again. Where membership or payment is offered neither of
    // the two runs: don't wait for them.
    static void authorizeCopy(const LQCopyRighting& song, qint64 quality, Operation operation,
                              const std::function<void()>& retry,
                              const std::function<void(bool granted)>& completion);

    // The service's song record with the copy's address ("downloadPath") and the
    // quality it grants. Failed: no record, and the quality that was asked for.
    using CopyURL = std::function<void(const QVariantMap& record, qint64 quality, bool failed)>;
    static void fetchCopyURLWithId(qint64 songId, qint64 quality, bool degradable, CopyURL completion);
    // The same; a refusal is explained to the user, or leads to sign-in and another try.
    static void authorizeAndFetchCopyURLWithId(qint64 songId, qint64 quality, bool degradable,
                                               CopyURL completion);

    static void upgradeToVIPUser();
    static void payCopyWithId(qint64 copyId, Operation operation);
};
