/*
 * Reads a song's variants and their conditions from service records, with one table translating
 * quality letters both ways.
 */
#include "LQCopyVariant.h"

#include "RecordText.h"

using namespace Qt::StringLiterals;

namespace {
// A letter's position is its LQQuality number, "e" being 0 and "s" 4, so the order must follow the
// enum.
const QString letters = u"eflhs"_s;
}

qint64 qualityFromLetter(const QVariant& letter) {
    const QString text = letter.toString();
    // Without the size check an empty text would be found at 0 and "fl" at 1.
    const qsizetype quality = text.size() == 1 ? letters.indexOf(text) : -1;
    return quality >= 0 ? quality : LQQualityStandard;
}

QString letterOfQuality(qint64 quality) {
    return letters[quality >= 0 && quality < letters.size() ? quality : LQQualityStandard];
}

// needVip outranks needPay; with neither, the user's own right stands for everybody.
LQCopyOperationCondition::LQCopyOperationCondition(const QVariantMap& record)
    : operation(record.value(u"purpose"_s).toLongLong()), right(record.value(u"upgradeRole"_s).toLongLong()),
      originalRight(record.value(u"needVip"_s).toBool()   ? NeedsMember
                    : record.value(u"needPay"_s).toBool() ? NeedsPayment
                                                          : right) {}

LQCopyVariant::LQCopyVariant(const QVariantMap& record)
    : quality(qualityFromLetter(record.value(u"quality"_s))),
      filesize(record.value(u"filesize"_s).toLongLong()), exists(record.value(u"isExist"_s).toBool()),
      conditions(listIn<LQCopyOperationCondition>(record, u"operationVOs"_s)) {}
