/*
 * Ties the keys of a settings document to the fields of the record and tells whether installs are
 * paused at this moment. The key table is built on the first call and then shared, with the keys
 * of the common head added behind the record's own. Guarded keys leave the field at its present
 * value when the document brings nothing usable.
 */
#include "PlinthCommonConfig.h"

#include "WebCache/QZVUtils.h"

namespace {

using Record = PlinthCommonConfig;

template <auto Member>
constexpr auto unlessEmpty = [](Record& record, const QJsonValue& value) {
    // A value that isn't a string reads as empty too, so it can't wipe a prefix.
    if (!value.toString().isEmpty())
        record.*Member = value.toString();
};

template <auto Member, qint64 Least>
constexpr auto atLeast = [](Record& record, const QJsonValue& value) {
    // Starts one below the least, so a read that leaves it untouched is refused like a value that
    // is too small. With a least of 1, 0 leaves the download limit at its 30, and 1 is taken.
    qint64 number = Least - 1;
    QZVSerializable::read(number, value);
    if (number >= Least)
        record.*Member = number;
};

} // namespace

const std::vector<QZVProperty<Record>>& Record::properties() {
    using namespace QZVSerializable;
    static const auto list = with<Record>({
        property<Record, &Record::customsConfigPrefix, unlessEmpty<&Record::customsConfigPrefix>>(
            "customsConfigPrefix"),
        property<Record, &Record::packageZipPreviewPrefix, unlessEmpty<&Record::packageZipPreviewPrefix>>(
            "packageZipPreviewPrefix"),
        property<Record, &Record::packageZipPrefix, unlessEmpty<&Record::packageZipPrefix>>(
            "packageZipPrefix"),
        property<Record, &Record::configUpdateInterval, atLeast<&Record::configUpdateInterval, 0>>(
            "configUpdateInterval"),
        property<Record, &Record::packageAccessInterval>("packageAccessInterval"),
        property<Record, &Record::packageRemoveInterval>("packageRemoveInterval"),
        property<Record, &Record::recoveryInterval>("recoveryInterval"),
        property<Record, &Record::customsDirectQueryLimit>("customsDirectQueryLimit"),
        property<Record, &Record::isAutoRegisterApp>("isAutoRegisterApp"),
        property<Record, &Record::isCheckCleanup>("isCheckCleanup"),
        property<Record, &Record::isOpenCombo>("isOpenCombo"),
        property<Record, &Record::packageDownloadLimit, atLeast<&Record::packageDownloadLimit, 1>>(
            "packageDownloadLimit"),
        property<Record, &Record::packageMaxAppCount>("packageMaxAppCount"),
        property<Record, &Record::packagePriorityWeight>("packagePriorityWeight"),
        property<Record, &Record::supportAppDecryption>("supportAppDecryption"),
        property<Record, &Record::verifySampleRate>("verifySampleRate"),
        property<Record, &Record::monitoredApps>("monitoredApps"),
        property<Record, &Record::disableInstallPeriod>("disableInstallPeriod"),
    });
    return list;
}

bool PlinthCommonConfig::isDisableInstall() const {
    // The empty default has no dash and so means no pause.
    if (!disableInstallPeriod.contains(u'-'))
        return false;
    constexpr double longest = 7 * 24 * 3600; // a slip of the pen must not stop updates for ever
    // Milliseconds become seconds, to compare with now(): "1700000000000-1700003600000" is one
    // hour. Text that isn't a number counts as 0, so a missing end makes a period that is long
    // over.
    const double start = disableInstallPeriod.section(u'-', 0, 0).toDouble() / 1000;
    const double end = disableInstallPeriod.section(u'-', 1).toDouble() / 1000;
    const double now = QZVUtils::now();
    return start <= now && now <= std::min(end, start + longest);
}
