#pragma once

#include <QVariantMap>

// The qualities of a song, from the lowest; the listener chooses among the last three.
enum LQQuality : qint64 {
    LQQualityLowest = 0,
    LQQualityLow = 1,
    LQQualityStandard = 2,
    LQQualityHigh = 3,
    LQQualityLossless = 4,
};

// The service writes a quality as one letter. What it doesn't name is the standard one, both ways.
qint64 qualityFromLetter(const QVariant& letter);
QString letterOfQuality(qint64 quality);

// What one operation on one variant needs.
struct LQCopyOperationCondition {
    enum Operation : qint64 { Listening = 1, Downloading = 2 };
    enum Right : qint64 { Allowed = 0, NotAvailable = 1, NeedsUser = 2, NeedsMember = 3, NeedsPayment = 4 };

    LQCopyOperationCondition() = default;
    explicit LQCopyOperationCondition(const QVariantMap& record);

    qint64 operation = 0;
    qint64 right = 0;         // for the user who asked, as the service worked it out
    qint64 originalRight = 0; // for anybody
};

// One quality of a song's copy.
struct LQCopyVariant {
    LQCopyVariant() = default;
    explicit LQCopyVariant(const QVariantMap& record);

    qint64 quality = LQQualityStandard;
    qint64 filesize = 0; // bytes
    bool exists = false;
    QList<LQCopyOperationCondition> conditions;
};

// What a song answers to be judged.
class LQCopyRighting {
public:
    static constexpr quint64 noCopyright = 7; // a copyState; with any other the variants decide

    virtual ~LQCopyRighting() = default;
    virtual qint64 copyId() const = 0;
    virtual quint64 copyState() const = 0;
    virtual const QList<LQCopyVariant>& variants() const = 0;
};
