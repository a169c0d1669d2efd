/*
 * Checks the configuration side of the web cache without a network: JSON documents become records,
 * records are merged, and the merged state decides what to ask for next. Most tests feed short
 * JSON literals through object() and compare the record, the merged table or the saved dictionary
 * with what is expected. Time is passed in as a number wherever a decision depends on it, so
 * intervals are tested without waiting. The target group is process-wide state; the other records
 * and builders are local to their tests.
 */
#include "WebCache/Config/ConfigMessage.h"
#include "WebCache/Config/PlinthCommonConfig.h"
#include "WebCache/Config/PlinthConfigManager.h"
#include "WebCache/Config/PlinthPackageConfig.h"
#include "WebCache/Config/PlinthPrefixesConfig.h"
#include "WebCache/Config/RecordText.h"
#include "WebCache/QZVUtils.h"

#include <QJsonDocument>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// Text that is no JSON object records a failure and gives an empty object, so the caller still
// runs on.
QJsonObject object(const QByteArray& json) {
    const QJsonDocument document = QJsonDocument::fromJson(json);
    EXPECT_TRUE(document.isObject()) << json.toStdString();
    return document.object();
}

PlinthPackageConfig packages(const QByteArray& json) {
    return configFromDictionary(object(json), PlinthPackageConfig());
}

PlinthPrefixesConfig rules(const char* json) {
    return PlinthPrefixesConfig::fromDocument(object(json));
}

} // namespace

TEST(PlinthConfig, ReadsRecordsByTheirRules) {
    const auto read = [](const char* json) {
        return configFromDictionary(object(json), PlinthCommonConfig());
    };
    // Values that don't fit are replaced instead of refusing the document: env 7 becomes 2, a
    // limit of 0 becomes 30, an interval of -5 becomes 300'000, and "many" and 1e300 give way to
    // defaults. A fraction is cut off, so 2500.5 becomes 2500.
    const auto full =
        read(R"({"v":"2000","env":7,"isOpenCombo":false,"isCheckCleanup":0,"packageDownloadLimit":0,
        "configUpdateInterval":-5,"customsConfigPrefix":"","locale":5,"packageMaxAppCount":"many","packageAccessInterval":2500.5,
        "packageRemoveInterval":1e300})");
    EXPECT_EQ(full.version, "2000");
    // Without "i" a document is a full one, and reading it stamps the current time; 60 seconds of
    // tolerance cover a slow run.
    EXPECT_EQ(full.type, PlinthConfig::Full);
    EXPECT_NEAR(full.lastFullUpdate, QZVUtils::now(), 60);
    EXPECT_EQ(full.env, 2);
    EXPECT_FALSE(full.isOpenCombo || full.isCheckCleanup);
    EXPECT_EQ(full.packageDownloadLimit, 30);
    EXPECT_EQ(full.configUpdateInterval, 300'000);
    EXPECT_EQ(full.packageMaxAppCount, 100);
    EXPECT_EQ(full.packageAccessInterval, 2500);
    EXPECT_EQ(full.packageRemoveInterval, 432'000'000);
    // The "i" makes it incremental, so no full update is noted. A version that is a number and not
    // a string counts as "0".
    const auto incremental = read(R"({"v":5,"i":3})");
    EXPECT_EQ(incremental.version, "0");
    EXPECT_EQ(incremental.type, PlinthConfig::Incremental);
    EXPECT_EQ(incremental.lastFullUpdate, 0);
    // Saving writes booleans as 0 or 1, and a full document gets an "i" of -1.
    const QJsonObject saved = QZVSerializable::toDictionary(full);
    EXPECT_EQ(saved["isOpenCombo"_L1], 0);
    EXPECT_EQ(saved["i"_L1], -1);
    EXPECT_FALSE(saved.contains("customsConfigPrefix"_L1));
}

TEST(RecordText, TellsARecordInWords) {
    // The name has 70 letters; the description shows 59 of them and three dots.
    const auto app = PlinthAppConfig::fromDictionary(
        object(R"({"s":7,"f":65797,"isOptional":true,"folders":["js/"]})"), QString(70, u'n'));
    const QString text = RecordText::describe("PlinthAppConfig", app);
    // Only the start of the first line is compared, as the address after 0x differs from run to
    // run. 65797 is 0x10105, and its lowest digit is the leading 5 in the brackets. An empty value
    // is shown as <nil>.
    for (const QString& line :
         {u"<PlinthAppConfig 0x"_s, u"    name = "_s + QString(59, u'n') + u"...;\n"_s, u"    seq = 7;\n"_s,
          u"    flag = 65797 [5|PackageApp|Force|Normal|Encrypted-A];\n"_s, u"    isOptional = YES;\n"_s,
          u"    folders = (\n        js/;\n    );\n"_s, u"    zipPrefix = <nil>;\n"_s})
        EXPECT_TRUE(text.contains(line)) << line.toStdString() << text.toStdString();
    // Nested records are indented by their depth. The flag 16 has only bit 0x10 set, which gives a
    // leading 0 and "Plinth 1.0" in place of "PackageApp".
    const QString table =
        RecordText::describe("PlinthPackageConfig", packages(R"({"apps":{"shop":{"v":"1","f":16}}})"));
    EXPECT_TRUE(table.contains(u"        shop = {\n            flag = 16 [0|Plinth 1.0|Passive|Normal];\n"_s))
        << table.toStdString();
}

namespace {

// A record with each kind of member the serializer has to handle: plain numbers, a record and a
// list of records.
struct Box {
    qint64 depth = 1, width = 2;
    PlinthAppInfo lid;
    QList<PlinthAppConfig> content;

    // This list is all the serializer knows of the type; a member that isn't in it is neither read
    // nor saved. A dot in a key leads into a nested object, so "size.depth" is depth inside size.
    static const std::vector<QZVProperty<Box>>& properties() {
        using namespace QZVSerializable;
        static const std::vector<QZVProperty<Box>> list{
            property<Box, &Box::depth>("size.depth"), property<Box, &Box::width>("size.width"),
            property<Box, &Box::lid>("lid"), property<Box, &Box::content>("content")};
        return list;
    }
};

} // namespace

TEST(QZVSerializable, RecordsMayHoldOthers) {
    // The width isn't mentioned and keeps its default of 2. The list has one real record and one
    // string, which still takes a place as a record of defaults.
    Box box;
    QZVSerializable::fill(
        box, object(R"({"size":{"depth":3},"lid":{"seq":7},"content":[{"s":5,"name":"x"},"text"]})"));
    const auto read = [](const Box& box) {
        EXPECT_EQ(box.depth, 3);
        EXPECT_EQ(box.width, 2);
        EXPECT_EQ(box.lid.seq, 7);
        ASSERT_EQ(box.content.size(), 2);
        // The place in the list becomes the name, even where the JSON has a name "x".
        EXPECT_EQ(box.content[0].name + box.content[1].name, "01"); // their places
        EXPECT_EQ(box.content[0].seq, 5);
        EXPECT_EQ(box.content[1].version, "0");
    };
    read(box);
    // Saving and reading again must give the same record, with both dotted keys joined in one
    // "size" object.
    const QJsonObject saved = QZVSerializable::toDictionary(box);
    EXPECT_EQ(saved["size"_L1], object(R"({"depth":3,"width":2})"));
    Box again;
    QZVSerializable::fill(again, saved);
    read(again);
    // Values of the wrong kind, a number for an object and an object for a list, leave what was
    // there before.
    QZVSerializable::fill(again, object(R"({"size":5,"content":{}})"));
    read(again);
}

TEST(PlinthPrefixesConfig, FindsTheAppOfAnAddress) {
    // The longest prefix wins, so "//h/app/deep/x" belongs to deep and not to shop. "*" covers
    // everything below its prefix, while the empty rule covers only files directly in the folder:
    // index.html finds b, but img/x.png finds nothing. A prefix that is a file's address matches
    // just that address and not "page.html.bak".
    const auto table = rules(R"({"prefixes":{"//h/s/":{"js/":"a","":"b"},"//h/app/":{"*":"shop"},
        "//h/app/deep/":{"*":"deep"},"//h/page.html":{"*":"p"}}})");
    const std::pair<const char*, const char*> cases[] = {
        {"//h/s/js/x.js", "a"},     {"//h/s/index.html", "b"},  {"//h/s/img/x.png", ""},
        {"//h/app/x/y.js", "shop"}, {"//h/app/deep/x", "deep"}, {"//h/page.html", "p"},
        {"//h/page.html.bak", ""},  {"//h/other.js", ""}};
    for (const auto& [address, app] : cases)
        EXPECT_EQ(table.findAppName(QString::fromUtf8(address)), app) << address;
}

TEST(PlinthPrefixesConfig, MergesADocumentWholeOrNotAtAll) {
    const auto table = rules(R"({"v":"1","prefixes":{"//h/s/":{"js/":"a","":"b"},"//h/all/":{"*":"c"}}})");
    // An app name of "-1" removes its rule, and a prefix left without rules goes too. Spellings
    // are evened out: "/css/" becomes "css/" and "h/all/" becomes "//h/all/". The third document
    // has no "i", so it replaces the table instead of adding to it.
    const struct {
        const char* document;
        const char* rules; // or what is wrong
    } cases[] = {{R"({"i":0,"prefixes":{"//h/s/":{"js/":"-1","/css/":"d"}}})",
                  R"({"//h/all/":{"*":"c"},"//h/s/":{"":"b","css/":"d"}})"},
                 {R"({"i":0,"prefixes":{"h/all/":{"*":"-1"}}})", R"({"//h/s/":{"":"b","js/":"a"}})"},
                 {R"({"prefixes":{"x/":{"*":"x"}}})", R"({"//x/":{"*":"x"}})"},
                 {R"({"prefixes":{"//h/s/":{"js/":5}}})", "AppName is not a string"},
                 {R"({"prefixes":{"//h/s/":5}})", "Rule is not a dictionary"},
                 {R"({"prefixes":{"//h/s":{"js/":"a"}}})", "Prefix without * rule not ends with /"}};
    for (const auto& [document, expected] : cases) {
        const auto merged = table.mergeWithConfig(rules(document));
        // The merge returns either the new table or an error. One bad rule is enough for the
        // error, so no half merged table can come out.
        if (const auto* const error = std::get_if<LQError>(&merged)) {
            EXPECT_EQ(error->message, expected);
            EXPECT_EQ(error->code, 801);
        } else {
            EXPECT_EQ(std::get<PlinthPrefixesConfig>(merged).rules, object(expected)) << document;
        }
    }
}

// Each case merges a document into one table: a installed from prefix P, b a
// plain app, c of the first generation, e optional.
TEST(PlinthPackageConfig, MergesWhatTheServiceAnnounces) {
    const auto table = packages(R"({"v":"1","apps":{
        "a":{"v":"1","s":5,"z":"P/","installedSeq":5,"installedVersion":"1"},
        "b":{"v":"1","s":1}, "c":{"v":"1","s":1,"f":16}, "e":{"v":"1","s":1,"isOptional":true}}})");
    struct Expected {
        const char* name;
        quint64 seq, flag, installedSeq;
        bool isOptional;
    };
    // For a, seq 6 replaces 5 and the older 4 doesn't, yet the flag 3 is taken in both cases. "P"
    // and "P/" are the same prefix and keep installedSeq, while the new prefix Q resets it to 0. A
    // full document that doesn't list b makes it optional; an incremental one leaves it alone. The
    // flag 4096 for b does the same as leaving it out of a full document: it stays, optional and
    // with flag 0.
    const struct {
        const char* document;
        Expected app;
    } cases[] = {{R"({"i":0,"apps":{"a":{"v":"2","s":6,"f":3,"z":"P"}}})", {"a", 6, 3, 5, false}},
                 {R"({"i":0,"apps":{"a":{"v":"2","s":5,"f":3,"z":"P"}}})", {"a", 5, 3, 5, false}},
                 {R"({"i":0,"apps":{"a":{"v":"2","s":4,"f":3,"z":"P"}}})", {"a", 5, 3, 5, false}},
                 {R"({"i":0,"apps":{"a":{"v":"1","s":5,"z":"Q"}}})", {"a", 5, 0, 0, false}},
                 {R"({"apps":{}})", {"b", 1, 0, 0, true}},
                 {R"({"apps":{}})", {"c", 1, 0x1010, 0, false}},
                 {R"({"i":0,"apps":{}})", {"b", 1, 0, 0, false}},
                 {R"({"i":0,"apps":{"b":{"v":"1","s":1,"f":32}}})", {"b", 1, 0x1000, 0, false}},
                 {R"({"i":0,"apps":{"b":{"v":"1","s":1,"f":4096}}})", {"b", 1, 0, 0, true}},
                 {R"({"i":0,"apps":{"e":{"v":"1","s":1,"f":4096}}})", {"e", 1, 0x1000, 0, true}},
                 {R"({"i":0,"apps":{"new":{"v":"1","s":2}}})", {"new", 2, 0, 0, false}}};
    for (const auto& [document, expected] : cases) {
        // A new builder for each case, since merging changes its config.
        PlinthPackageConfigBuilder builder(table, {});
        builder.mergeConfig(packages(document));
        // As after a restart.
        PlinthPackageConfigBuilder reloaded({}, {});
        // Goes through JSON text and not just the dictionary, so that whatever doesn't survive
        // saving shows up.
        reloaded.mergeConfig(packages(QJsonDocument(QZVSerializable::toDictionary(builder.config)).toJson()));
        for (const PlinthPackageConfig& config : {builder.config, reloaded.config}) {
            const PlinthAppConfig* const app = config.app(QString::fromUtf8(expected.name));
            if (&config != &builder.config && (expected.flag & 0x1000))
                continue; // withdrawn apps aren't taken from a file
            ASSERT_TRUE(app) << document;
            EXPECT_EQ(app->seq, expected.seq) << document;
            EXPECT_EQ(app->flag, expected.flag) << document;
            EXPECT_EQ(app->installedSeq, expected.installedSeq) << document;
            EXPECT_EQ(app->isOptional, expected.isOptional) << document;
        }
    }
    // An entry with flag 32 or 4096 says something about an app that is known already; for an
    // unknown one it must not create a record.
    PlinthPackageConfigBuilder builder(table, {});
    for (const char* unknown :
         {R"({"i":0,"apps":{"x":{"s":1,"f":32}}})", R"({"i":0,"apps":{"x":{"s":1,"f":4096}}})"})
        builder.mergeConfig(packages(unknown));
    EXPECT_FALSE(builder.config.app(u"x"_s));
    auto elsewhere = packages(R"({"i":0,"apps":{}})");
    // A document for another environment empties the table, even though it is incremental and
    // lists nothing.
    elsewhere.env = 1;
    builder.mergeConfig(elsewhere);
    EXPECT_TRUE(builder.config.apps.isEmpty());
}

TEST(PlinthPackageConfig, TheNewestHolderOfAFileComesFirst) {
    // Starts with no apps and a map in which x holds the file k.
    PlinthPackageConfigBuilder builder({}, {{u"k"_s, {u"x"_s}}});
    // y now holds k and l, and goes before x in k's list.
    builder.updatePlinth(u"y"_s, {u"k"_s, u"l"_s}, false);
    EXPECT_EQ(builder.plinthMap[u"k"_s], QStringList({"y", "x"}));
    // The new list replaces the one y had, so y no longer holds l. Without any holder the key l
    // disappears, and after x is removed only y is left for k.
    builder.updatePlinth(u"y"_s, {u"k"_s}, false);
    builder.removePlinthMap(u"x"_s);
    EXPECT_EQ(builder.plinthMap, PlinthMap({{u"k"_s, {u"y"_s}}}));
    // The config has no apps, so y is no valid holder and its entry goes.
    builder.removeInvalidPlinthMap();
    EXPECT_TRUE(builder.plinthMap.isEmpty());
}

TEST(ConfigRequest, AsksFromTheRightVersion) {
    constexpr double now = 1'800'000'000;
    // Versions and the interval are in milliseconds but now and lastFullUpdate in seconds, so this
    // interval is 1000 seconds.
    constexpr qint64 interval = 1000'000; // ms
    PlinthSettings settings;
    PlinthCommonConfig current;
    current.env = settings.environment;
    current.version = u"2000"_s;
    // 500 seconds old, which is within the interval.
    current.lastFullUpdate = now - 500;
    using Versions = std::optional<ConfigVersions>;
    const auto ask = [&](const QString& next) {
        return configVersionsToAsk(current, next, settings, interval, now);
    };
    // The pair is the version at hand and the wanted one; a "0" in front asks for a full document.
    // From 2000 to 604802000 are 604'800'000 ms, exactly seven days, and that is too far for an
    // incremental one. The same version or "0" needs no request, but the forced version always
    // asks.
    EXPECT_EQ(ask(u"5000"_s), Versions({u"2000"_s, u"5000"_s}));
    EXPECT_EQ(ask(u"604802000"_s), Versions({u"0"_s, u"604802000"_s}));
    EXPECT_EQ(ask(u"2000"_s), Versions());
    EXPECT_EQ(ask(u"0"_s), Versions());
    EXPECT_EQ(ask(PlinthConfigForceUpdateVersion), Versions({u"0"_s, u"0"_s}));
    // Now 2000 seconds old, twice the interval, so a full document is due although the version is
    // the same.
    current.lastFullUpdate = now - 2000;
    EXPECT_EQ(ask(u"2000"_s), Versions({u"0"_s, u"2000"_s}));
    current.lastFullUpdate = now;
    // The document at hand was made for another locale and can't be built upon, however fresh it
    // is.
    settings.locale = u"en"_s;
    EXPECT_EQ(ask(u"5000"_s), Versions({u"0"_s, u"5000"_s}));
    settings.locale.clear();
    settings.appKey = u"20000001"_s;
    settings.appVersion = u"2.1-beta"_s;
    // A hyphen joins the app's key and version, so the one inside "2.1-beta" is escaped as %2D to
    // keep the two apart.
    EXPECT_EQ(configUrl(settings, ConfigKind::Common, {u"2000"_s, u"5000"_s}, u"a"_s),
              "1/2000-5000/20000001-2.1%2Dbeta/a/settings.json");
}

// Only exactly "b" and "c" are taken; another case, a longer text or nothing gives "a". The group
// is shared by the whole process, and the last, empty value leaves it at "a".
TEST(ConfigRequest, TheGroupIsOneOfThree) {
    for (const auto& [cookie, group] :
         {std::pair("b", "b"), {"B", "a"}, {"ab", "a"}, {"d", "a"}, {"c", "c"}, {"", "a"}}) {
        setTargetGroup(QString::fromUtf8(cookie));
        EXPECT_EQ(targetGroup(), group);
    }
}

TEST(ConfigRequest, TellsTheServicesClockByAQuickAnswer) {
    const QDateTime date = QDateTime::fromSecsSinceEpoch(1'700'000'000);
    const QList<QNetworkReply::RawHeaderPair> headers{
        {"date", QZVUtils::stringFromRFC1123Date(date).toLatin1()}};
    // The offset is local time minus the service's, in milliseconds: about 10 seconds ahead gives
    // 10'000. The answer took 0.1 seconds, which limits the error. One that took 0.5 seconds is
    // too vague, and a date that can't be read gives no offset either.
    EXPECT_NEAR(double(*serverTimeOffset(headers, 1'700'000'010, 1'700'000'010.1)), 10'000, 100);
    EXPECT_FALSE(serverTimeOffset(headers, 1'700'000'010, 1'700'000'010.5));
    EXPECT_FALSE(serverTimeOffset({{"date", "soon"}}, 0, 0.1));
}

TEST(ConfigRequest, ReadsWhatIsAnnounced) {
    // A version has to be a string, so the package's number is passed over without spoiling the
    // rest.
    EXPECT_EQ(versionsOfEntry(object(R"({"common":"2000","package":5})")),
              AnnouncedVersions({{ConfigKind::Common, u"2000"_s}}));
    // The start belongs to the range and the end doesn't, so 3.0 is outside 2.0 to 3.0. If both
    // are the same, just that version is meant. "*" and an empty end leave their side open. Parts
    // are compared as numbers, which puts 2.10 after 2.9.
    const struct {
        const char* start;
        const char* end;
        const char* appVersion;
        bool applies;
    } cases[] = {{"2.0", "3.0", "2.5", true},  {"2.0", "3.0", "2.0", true}, {"2.0", "3.0", "3.0", false},
                 {"2.0", "3.0", "1.9", false}, {"3.0", "3.0", "3.0", true}, {"3.0", "3.0", "3.1", false},
                 {"*", "", "9", true},         {"2.9", "", "2.10", true}};
    for (const auto& [start, end, appVersion, applies] : cases) {
        // The message is an array whose first item is a number. The entry without a version adds
        // nothing, and "v1" announces the prefixes.
        const auto message =
            R"([5,{"s":"1"},{"v1":"7","s":")" + QByteArray(start) + R"(","e":")" + end + R"("}])";
        EXPECT_EQ(versionsOfMessage(message, QString::fromUtf8(appVersion)),
                  applies ? AnnouncedVersions({{ConfigKind::Prefixes, u"7"_s}}) : AnnouncedVersions())
            << start << ' ' << end << ' ' << appVersion;
    }
}

TEST(UpdateSchedule, WaitsTheIntervalAndAFifthOfItAfterAFailure) {
    constexpr qint64 interval = 300'000;
    UpdateSchedule schedule;
    // The times are in seconds and the interval in milliseconds: 300'000 means 300 seconds, so
    // 1299 is too early and 1300 is not.
    EXPECT_TRUE(schedule.start(1000, interval, false));
    EXPECT_FALSE(schedule.start(1299, interval, false));
    EXPECT_TRUE(schedule.start(1300, interval, false));
    // A failure shortens the wait to a fifth, 60 seconds counted from the failure at 1310.
    schedule.failed(1310, interval);
    EXPECT_FALSE(schedule.start(1310 + 59, interval, false));
    EXPECT_TRUE(schedule.start(1310 + 60, interval, false));
    // The last argument starts it regardless of the wait, only one second after the previous
    // start.
    EXPECT_TRUE(schedule.start(1310 + 61, interval, true));
    // One second before the last start is taken as a late call and refused. A time far before it,
    // such as 10, can't be that, so it starts anew and counts from there.
    EXPECT_FALSE(schedule.start(1310 + 60, interval, false)); // asked for on another thread
    EXPECT_TRUE(schedule.start(10, interval, false));         // the clock was set back
    EXPECT_FALSE(schedule.start(11, interval, false));
}

TEST(QZVUtils, ComparesVersionsByTheirTime) {
    // Numbers are compared by value, so 10 is newer than 9, which comparing text would deny. What
    // follows the dot is the target: a different one counts as newer unless ignoreTarget is set.
    // An empty version equals "0".
    const struct {
        const char* candidate;
        const char* original;
        bool ignoreTarget, isNewer;
    } cases[] = {{"10", "9", false, true},     {"5.b", "5.a", false, true}, {"5.b", "5.a", true, false},
                 {"5.a", "5.a", false, false}, {"0", "", false, false},     {"1", "", false, true}};
    for (const auto& [candidate, original, ignoreTarget, isNewer] : cases)
        EXPECT_EQ(
            QZVUtils::compareVersion(QString::fromUtf8(candidate), QString::fromUtf8(original), ignoreTarget),
            isNewer)
            << candidate << ' ' << original;
}
