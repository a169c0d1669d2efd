/*
 * Checks the small helpers that much of the client leans on: log lines and their filtering, string
 * digests and blankness, reading and rewriting URLs, and the environment with its version, device
 * name and page addresses. Most tests run a table of inputs against exact results. The log factory
 * and the environment are shared objects, so tests that register a logger or a handler take it
 * away again before the locals it uses are gone.
 */
#include "Base/Core/LQLogFactory.h"
#include "Base/Environment/LQEnvironment.h"
#include "Base/Utils/LQStringUtils.h"
#include "Base/Utils/LQURLUtils.h"
#include "platform/UserDefaults.h"

#include <QCoreApplication>
#include <QTemporaryFile>
#include <gmock/gmock.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::MatchesRegex;

namespace {

// What a call writes to standard error.
std::string standardErrorOf(const std::function<void()>& call) {
    testing::internal::CaptureStderr();
    call();
    return testing::internal::GetCapturedStderr();
}

// Keeps just the message text, so a test can tell what reached an external logger apart from what
// reached the console.
struct RecordingLogger : LQLogger {
    QStringList messages;
    void log(quint64, const QString&, const char*, const char*, quint64, const QString& message) override {
        messages << message;
    }
};

TEST(Log, WritesOneLineWithLevelFlagAndPlace) {
    // Levels without a name of their own, such as 0 and 7, are written as DEBUG.
    const std::pair<quint64, std::string> levels[] = {{0, "DEBUG"}, {1, "DEBUG"}, {2, "INFO"},
                                                      {3, "WARN"},  {4, "ERROR"}, {7, "DEBUG"}};
    for (const auto& [level, name] : levels) {
        const std::string written = standardErrorOf(
            [level = level] { LQConsoleLogger().log(level, "LQShell", "/a/b/C.mm", "f", 7, "hi\n"); });
        // The pattern has to match the whole output: the path is cut to its last part, and the
        // newline that ends the message is not doubled.
        EXPECT_THAT(written,
                    MatchesRegex("[0-9][0-9]-[0-9][0-9] [0-9][0-9]:[0-9][0-9]:[0-9][0-9] \\[LQShell-" + name +
                                 "\\]\\(C\\.mm:7\\): hi\n"));
    }
}

TEST(Log, FlagLevelGatesTheFlagsLoggerAndTheGlobalLevelTheConsole) {
    auto& factory = LQLogFactory::sharedInstance();
    const auto logger = std::make_shared<RecordingLogger>();
    factory.registerExternalLog(logger, "LQShell");
    EXPECT_EQ(standardErrorOf([] { LQLog("LQShell", "below both"); }), "");
    // Lowers the limit for this flag alone. The console follows the global level, which still
    // holds the message back.
    factory.setLogLevel(1, "LQShell");
    EXPECT_EQ(standardErrorOf([] { LQLog("LQShell", "external only"); }), "");
    EXPECT_NE(standardErrorOf([] { LQLog("LQShell", "both", LQLogError); }), "");
    // Registering a null logger removes the one in place, so "nobody" is not recorded.
    factory.registerExternalLog(nullptr, "LQShell");
    LQLog("LQShell", "nobody");
    EXPECT_THAT(logger->messages, ElementsAre("external only", "both"));
}

TEST(Log, LeavesSecretsOut) {
    const auto logger = std::make_shared<RecordingLogger>();
    LQLogFactory::sharedInstance().registerExternalLog(logger, "secrets");
    LQLogFactory::sharedInstance().setLogLevel(1, "secrets");
    // The value is replaced while quotes, escapes and the text around it stay, in JSON, in JSON
    // escaped within a string, and in a query. The bare word "password" in a sentence is left
    // alone.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"account":"ann","password": "a b"} sent)", R"({"account":"ann","password": "***"} sent)"},
        {R"(f("{\"accessToken\":\"x.1\",\"id\":7}"))", R"(f("{\"accessToken\":\"***\",\"id\":7}"))"},
        {"?smsCode=123&validateCode=4&q=1", "?smsCode=***&validateCode=***&q=1"},
        {"password page shown", "password page shown"}};
    for (const auto& [message, written] : cases) {
        LQLog("secrets", message);
        EXPECT_EQ(logger->messages.last(), written);
    }
    LQLogFactory::sharedInstance().registerExternalLog(nullptr, "secrets");
}

TEST(Strings, DigestsTakeAsManyBytesAsTheTextHasUnits) {
    EXPECT_EQ(LQStringUtils::MD5Value("abc"), "900150983cd24fb0d6963f7d28e17f72");
    // Two characters but six bytes in UTF-8, so this is not the digest of the whole text. With
    // "abc" both counts are 3 and the digest is the usual one.
    EXPECT_EQ(LQStringUtils::MD5Value("中文"), "ae3c8c42dde85f557dea5c4b9e07663e");
    EXPECT_EQ(LQStringUtils::SHA256Value("abc"),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

TEST(Strings, BlankMeansNothingToRead) {
    EXPECT_TRUE(LQStringUtils::isBlank(QVariant()));
    EXPECT_TRUE(LQStringUtils::isEmpty(QVariant::fromValue(nullptr)));
    // White space is blank but not empty, while the number 0 is neither.
    EXPECT_TRUE(LQStringUtils::isBlank(" \n"));
    EXPECT_FALSE(LQStringUtils::isEmpty(" \n"));
    EXPECT_FALSE(LQStringUtils::isBlank(0));
}

TEST(Urls, ReadAndChangeTheQuery) {
    const QUrl url("http://h/p?a=1&b=&c&d=x=y&a=2#top");
    // Of a repeated name the last value counts. Parameters with an empty value, with no value or
    // with a second equals sign are left out.
    EXPECT_EQ(LQURLUtils::parameters(url), (QVariantMap{{"a", "2"}}));
    EXPECT_EQ(LQURLUtils::withOutParameters(url), "http://h/p");

    const QUrl changed = LQURLUtils::remakeURL(url, {{"k", "中 &"}, {"x&y", 5}});
    // Names and values are encoded when they are added, so the & in "x&y" does not split the name.
    // Numbers come back as text.
    EXPECT_EQ(LQURLUtils::parameters(changed), (QVariantMap{{"a", "2"}, {"k", "中 &"}, {"x&y", "5"}}));
    EXPECT_EQ(changed.fragment(), "top");
    // Removal leaves the rest of the query as it was written, including +, %2B, repeated names and
    // the odd forms that parameters() leaves out. %61 is an encoded "a" and is removed too; when
    // nothing remains, the question mark goes as well.
    const std::pair<QByteArray, QByteArray> others[] = {
        {"http://h/p?b=&c&d=x=y&a=2#top", "http://h/p?b=&c&d=x=y#top"},
        {"http://h/p?a=1#/l?t[]=2", "http://h/p#/l?t[]=2"},
        {"http://h/p?q=x+y%2B%E4%B8%AD&%61=0&t=1&t=2", "http://h/p?q=x+y%2B%E4%B8%AD&t=1&t=2"}};
    for (const auto& [before, after] : others) {
        const QUrl left = LQURLUtils::remakeURLByRemoveParameters(QUrl::fromEncoded(before), {"a"});
        EXPECT_EQ(left.toEncoded(), after);
    }
    // Float, long and short have to become text just as int does. The map is sorted by name, which
    // fixes the order of the query.
    const QVariantMap numbers{
        {"b", 1.5F}, {"c", QVariant::fromValue(2L)}, {"d", QVariant::fromValue(short(3))}};
    EXPECT_EQ(LQURLUtils::remakeURL(QUrl("http://h/"), numbers).query(), "b=1.5&c=2&d=3");

    const QUrl file("file:///a?b=1");
    EXPECT_EQ(LQURLUtils::remakeURL(file, {}), file);
    // A file URL cannot take parameters: the result is an invalid URL rather than the unchanged
    // one.
    EXPECT_FALSE(LQURLUtils::remakeURL(file, {{"a", 1}}).isValid());
}

TEST(Urls, MadeFromAnyText) {
    // Text that is already a valid URL keeps its escapes. Once a character outside ASCII appears,
    // the text counts as unencoded and its % becomes %25. Blank text gives an empty URL.
    const std::pair<QString, QByteArray> cases[] = {
        {"http://h/a%20b?c=d#e", "http://h/a%20b?c=d#e"},
        {"http://h/中%20", "http://h/%E4%B8%AD%2520"},
        {"http://h/a b", "http://h/a%20b"},
        {" ", ""},
        {"", ""},
    };
    for (const auto& [text, url] : cases)
        EXPECT_EQ(LQURLUtils::URLWithUnicodeString(text).toEncoded(), url) << qPrintable(text);
    EXPECT_EQ(LQURLUtils::URLEncodedString("中 a&b^"), "中%20a%26b%5E");
    // A broken escape gives a null string, not a partly decoded one. The plus sign below is kept
    // and does not become a space.
    EXPECT_TRUE(LQURLUtils::URLDecodedString("a%2").isNull());
    EXPECT_EQ(LQURLUtils::URLDecodedString("a+%E4%B8%AD"), "a+中");
}

TEST(Urls, PicturesOfTheServiceAreAskedForInTheirSize) {
    // A size of 40 by 40 at scale 2 asks for 80 by 80 pixels. The old picture host is replaced by
    // the new one, and a size already behind the @ is overwritten. Other hosts without such a size
    // stay as they are, and so do file URLs, whatever the case of their scheme.
    const std::pair<QString, QString> cases[] = {
        {"https://img.pelora.example/a.jpg", "https://img.pelora.example/a.jpg@80w_80h_90q_1c_1e.jpg"},
        {"https://img-old.pelora.example/a.jpg", "https://img.pelora.example/a.jpg@80w_80h_90q_1c_1e.jpg"},
        {"http://x/a.jpg@1w_1h.jpg", "http://x/a.jpg@80w_80h_90q_1c_1e.jpg"},
        {"http://x/a.jpg", "http://x/a.jpg"},
        {"FILE:///pelora@x", "FILE:///pelora@x"},
    };
    for (const auto& [url, clipped] : cases)
        EXPECT_EQ(LQURLUtils::stringByClipUrl(url, {40, 40}, 2), clipped);
}

TEST(Environment, VersionsCompareAsNumbers) {
    // Four parts, with two digits for each after the first: 7.4.1 becomes 7 04 01 00. A fifth part
    // is dropped, missing parts count as 0, and "4b2" is read as 4.
    const std::pair<QString, quint64> cases[] = {
        {"7.4.1", 7040100}, {"10.11", 10110000}, {"1.2.3.4.5", 1020304}, {"", 0},
        {"beta", 0},        {"7.4b2", 7040000}};
    for (const auto& [text, number] : cases)
        EXPECT_EQ(LQEnvironment::versionNumberFromString(text), number) << qPrintable(text);

    QCoreApplication::setApplicationVersion("7.4.1");
    auto& environment = LQEnvironment::environment();
    EXPECT_EQ(environment.chtag(), "100001@pelora_Mac_7.4.1");
    EXPECT_FALSE(environment.needsUpgrade());
    // As numbers 7100000 is above 7040100, while as text "7.10" would sort before "7.4.1".
    environment.setLatestVersionString("7.10");
    EXPECT_TRUE(environment.needsUpgrade());
}

TEST(Environment, NamesTheDeviceAtRandomAndKeepsTheName) {
    const QString name = LQEnvironment::environment().zkdid();
    // Sixteen bytes in Base64 take 24 characters, padding included.
    EXPECT_EQ(name.size(), 24);
    EXPECT_EQ(QByteArray::fromBase64(name.toLatin1()).size(), 16);
    EXPECT_EQ(platform::UserDefaults::standard().value("zkdid"), name);
}

TEST(Environment, TypeChoosesThePagesAndTellsTheHandler) {
    auto& environment = LQEnvironment::environment();
    EXPECT_EQ(environment.type(), LQEnvironment::Production);
    QList<quint64> heard;
    LQEnvironment::registerEnvironmentChangeHandler([&](quint64 type) { heard << type; });
    environment.setEnvironmentType(LQEnvironment::PreRelease);
    const QUrl preRelease = environment.webBaseURL();
    // An unknown type is passed on to the handler, yet leads to the same pages as PreRelease.
    environment.setEnvironmentType(7);
    EXPECT_EQ(environment.webBaseURL(), preRelease);
    environment.setEnvironmentType(LQEnvironment::Local);
    EXPECT_EQ(environment.webBaseURL(), QUrl("http://127.0.0.1:8001"));
    // The handler refers to the local list, so it is taken out before the test ends. The return to
    // Production is therefore missing from what was heard.
    LQEnvironment::registerEnvironmentChangeHandler({});
    environment.setEnvironmentType(LQEnvironment::Production);
    EXPECT_THAT(heard, ElementsAre(2, 7, 0));
    EXPECT_EQ(environment.webBaseURL().scheme(), "https");
}

} // namespace
