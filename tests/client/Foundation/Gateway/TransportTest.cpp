/*
 * Checks the pieces that turn data into bytes and back: multipart bodies, the cookie file and
 * property lists. The tests need neither gateway nor network. Besides the round trips they cover
 * input that is damaged or made to break the format, which has to be refused or escaped.
 */
#include "Gateway/Configuration/PropertyList.h"
#include "Gateway/Transport/CookieStore.h"
#include "Gateway/Transport/MultipartForm.h"

#include <QFile>
#include <QNetworkCookie>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

TEST(MultipartForm, WritesFieldsAndFiles) {
    MultipartForm form;
    form.addField("a", "first");
    form.addField("a", "second");
    // Setting a field replaces both values added before. The single field takes 66 of the 212
    // bytes checked below, and a second would add as many again.
    form.setField("a", "1");
    form.addFile("f", "n.txt", "hi");
    const auto encoded = form.encode();
    EXPECT_EQ(encoded.contentType, "multipart/form-data; charset=utf-8; boundary=0xIsWjBgShCtMwW");
    EXPECT_EQ(encoded.body.size(), 212);
    EXPECT_TRUE(encoded.body.startsWith(
        "--0xIsWjBgShCtMwW\r\nContent-Disposition: form-data; name=\"a\"\r\n\r\n1\r\n--"));
}

TEST(MultipartForm, NamesAndContentsCannotForgeParts) {
    MultipartForm form;
    // The name tries to end its quotes and add a header, and the content contains the usual
    // boundary. The name must come out escaped, and the form must choose another boundary.
    form.addFile("f", "a\"\r\nX-Forged: 1", "before\r\n--0xIsWjBgShCtMwW\r\nafter");
    const auto encoded = form.encode();
    EXPECT_FALSE(encoded.contentType.endsWith("0xIsWjBgShCtMwW"));
    EXPECT_TRUE(encoded.body.contains("filename=\"a%22%0D%0AX-Forged: 1\"\r\nContent-Type:"));
}

TEST(CookieStore, KeepsWhatHasADateForTheUserOnly) {
    const QTemporaryDir folder;
    // The folder new doesn't exist yet, so the store has to create it before it can write.
    const QString path = folder.filePath("new/cookies");
    const QUrl url("https://gw.example/");
    {
        CookieStore store(path);
        QNetworkCookie kept("kept", "1");
        kept.setExpirationDate(QDateTime::currentDateTimeUtc().addDays(1));
        // The second cookie has no expiry date. It is valid in memory, which makes two, but must
        // not reach the file.
        store.setCookiesFromUrl({kept, QNetworkCookie("session", "2")}, url);
        EXPECT_EQ(store.cookiesForUrl(url).size(), 2);
        // The file is written some time after the cookies are set, so the test waits for it before
        // the store goes away.
        ASSERT_TRUE(QTest::qWaitFor([&] { return QFile::exists(path); }));
    }
    // A new store knows only what the file holds.
    const auto found = CookieStore(path).cookiesForUrl(url);
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found[0].name(), "kept");
    EXPECT_EQ(QFile::permissions(path) & (QFile::ReadGroup | QFile::ReadOther), 0);
}

TEST(PropertyList, ReadsWhatItWrites) {
    // Includes values that are easily lost: characters with a meaning in XML, a number beyond 32
    // bits, a null byte and an empty map inside a list.
    const QVariantMap values{{"text", "a <b> & c"},
                             {"real", 0.1},
                             {"number", 1LL << 40},
                             {"yes", true},
                             {"no", false},
                             {"data", QByteArray("\0\1", 2)},
                             {"list", QVariantList{"x", QVariantMap()}}};
    EXPECT_EQ(propertylist::read(propertylist::write(values)), values);
}

TEST(PropertyList, RefusesDamagedFiles) {
    const QByteArray good = propertylist::write({{"key", QVariantMap{{"a", 1}}}, {"other", "text"}});
    // Cuts the file at each place before the outermost closing dict. However much was readable by
    // then, half a file must not pass for a whole one.
    for (int length = 0; length < good.lastIndexOf("</dict>"); ++length)
        EXPECT_FALSE(propertylist::read(good.left(length))) << length;
    // Nesting this deep has to be refused. A reader that called itself for every level without a
    // limit could run out of stack.
    EXPECT_FALSE(propertylist::read("<plist>" + QByteArray("<array>").repeated(100'000)));
    EXPECT_FALSE(propertylist::read("<plist><dict><string>no key</string></dict></plist>"));
}
