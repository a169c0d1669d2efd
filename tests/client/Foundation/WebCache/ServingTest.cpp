#include "CacheFixture.h"

#include "WebCache/PlinthError.h"
#include "WebCache/Reader/PlinthURLInfo.h"
#include "WebCache/Reader/ScriptImports.h"
#include "WebCache/Update/PlinthCleanUpManager.h"

#include <QJsonDocument>

using service::packages::Files;

namespace {

QJsonObject object(const char* json) {
    return QJsonDocument::fromJson(json).object();
}

class Serving : public CacheFixture {};

} // namespace

TEST(PlinthURLInfo, AddressesLoseSchemeQueryAndFragment) {
    const std::pair<const char*, const char*> cases[] = {
        {"https://h.example/app/a.js?x=1#top", "//h.example/app/a.js"},
        {"http://h.example/app/\?\?a.js,b.js?x=1", "//h.example/app/\?\?a.js,b.js"},
        {"h.example/a?", "//h.example/a"},
        {"mailto:x", "x"},
        {":x", "//:x"}};
    for (const auto& [url, expected] : cases)
        EXPECT_EQ(PlinthURLInfo::normalUrl(QString::fromUtf8(url)), expected) << url;
    EXPECT_EQ(PlinthURLInfo::parseCombo(u"//h/c//?\?/a.js,b.css"_s),
              QStringList({"//h/c/a.js", "//h/c/b.css"}));
    EXPECT_EQ(PlinthURLInfo::getMimeTypeWithPath(u"//h/a.JPEG"_s), "image/jpeg");
    EXPECT_EQ(PlinthURLInfo::getMimeTypeWithPath(u"//h/a.json"_s), "");
}

TEST(ScriptImports, RelativeNamesBecomeAddresses) {
    const std::pair<const char*, const char*> cases[] = {
        {"import{a}from\"./b.js\"", "import{a}from\"https://h:8/x/./b.js\""},
        {"export * from '../b.js'; import '/b.js'",
         "export * from 'https://h:8/x/../b.js'; import 'https://h:8/b.js'"},
        {"await import( `./${name}` )", "await import( `https://h:8/x/./${name}` )"},
        {"Buffer.from('/9j/x'); Array.from(`/ab`); gsap.from('./box')",
         "Buffer.from('/9j/x'); Array.from(`/ab`); gsap.from('./box')"},
        {"css = `@import './a.css'`", "css = `@import './a.css'`"},
        {"import a from '//cdn/a.js'", "import a from 'https://cdn/a.js'"},
        {"import a from 'https://cdn/a.js'; x = './y'; /* \xff\xe9 */ xfrom './z'",
         "import a from 'https://cdn/a.js'; x = './y'; /* \xff\xe9 */ xfrom './z'"}};
    for (const auto& [script, expected] : cases)
        EXPECT_EQ(withFullImports(script, QUrl(u"https://h:8/x/m.js?v=1"_s)), expected);
}

TEST_F(Serving, AnInstalledFileComesWithItsHeaders) {
    ship({{"p.png", "\x89PNG"}, {"a.js", "alert(1)\n"}, {"b.js", "b"}, {"图 1.js", "c"}});
    start();
    const QString picture = u"https://h.example/app/p.png?x"_s;
    QString md5;
    EXPECT_TRUE(plinth->isResourceInstalled(picture, &md5));
    EXPECT_EQ(md5, QZVUtils::md5WithData("\x89PNG"));
    auto [data, header, error] = plinth->resourceContentForURL(picture);
    EXPECT_EQ(data, "\x89PNG");
    EXPECT_FALSE(error);
    EXPECT_TRUE(header.take(u"Date"_s).endsWith(" GMT"));
    const QMap<QString, QString> expected{{"Content-Type", "image/png;charset=UTF-8"},
                                          {"Via", "Plinth/10.0.6[PackageApp]"},
                                          {"X-Plinth-Info", "shop_7_0"},
                                          {"X-Plinth-Type", "3"},
                                          {"X-Cache-FromType", "3"},
                                          {"Cache-Control", "no-store"},
                                          {"Content-Length", "4"}};
    EXPECT_EQ(header, expected);
    EXPECT_EQ(get(u"http://h.example/app/??a.js,b.js?x=1"_s), "alert(1)\nb");
    EXPECT_EQ(get(u"http://h.example/app/%E5%9B%BE%201.js"_s), "c");
    EXPECT_FALSE(plinth->isResourceInstalled(u"https://h.example/other/p.png"_s));
    EXPECT_EQ(plinth->store().statistics.statistics()["shop"_L1]["accessCount"_L1], 1);
    EXPECT_EQ(PlinthCleanUpManager(plinth->store()).cleanUp(), QStringList("shop"));

    settings.appKey.clear(); // a restart, with nothing to install
    QFile::remove(settings.preloadArchive);
    start();
    EXPECT_EQ(get(u"http://h.example/app/a.js"_s), "alert(1)\n");
}

TEST_F(Serving, PartsThatNoPackageHasAreLoadedIntoACombinedFile) {
    ship({{"a.js", "a"}, {"b.js", "b"}});
    const QString url = u"http://h.example/??app/a.js,x.js,app/b.js,y.js"_s;
    start();
    EXPECT_FALSE(get(url));
    settings.comboPartLoader = [](const QStringList& parts, const QString&, QJsonObject& header) {
        header["X-Parts"_L1] = parts.join(u' ');
        return QList<QByteArray>{"x", "y"};
    };
    start();
    auto [data, header, error] = plinth->resourceContentForURL(url);
    EXPECT_EQ(data, "axby");
    EXPECT_EQ(header[u"X-Parts"_s], "http://h.example/x.js http://h.example/y.js");
    EXPECT_EQ(header[u"X-Plinth-Info"_s], "COMBOWithLoader_1_0");
    EXPECT_FALSE(get(u"http://h.example/??app/a.js,x.js"_s)); // one part, two answers
}

TEST_F(Serving, TheFirstGenerationNamesFilesByTheirAddress) {
    const std::string name = "e419220789b1ba28b0ee2d9bbe488b5b"; // http://h.example/a.js
    Files archive{{"h5-apps.gsc", R"({"apps":{"old":{"v":"1","f":16,"s":3}}})"}};
    for (const auto& [path, content] : service::packages::package({{name, "first"}}, ""))
        archive["old/1/" + path] = content;
    write(settings.preloadArchive, service::packages::zip(archive));
    start();
    EXPECT_EQ(get(u"https://h.example/a.js?x"_s), "first");
    EXPECT_TRUE(QFile::exists(root("plinth/old/1")));
    start(); // the map comes from the disk
    EXPECT_EQ(get(u"http://h.example/a.js"_s), "first");
}

TEST_F(Serving, FilesThatNoSignedListVouchesForAreTheNetworks) {
    ship({{"a.js", "good"}, {"b.js", "b"}});
    start();
    plinth->store().common.updateConfig(object(R"({"verifySampleRate":{"shop":1}})"));
    write(root("apps/shop/1.0/extra.js"), "added");
    write(root("apps/shop/1.0/a.js"), "evil");
    write(root("secret"), "secret");
    const auto extra = plinth->resourceContentForURL(u"https://h.example/app/extra.js"_s);
    EXPECT_FALSE(extra.data);
    EXPECT_EQ(extra.error->code, PlinthNotResource);
    EXPECT_FALSE(get(u"//h.example/app/../../../secret"_s));
    EXPECT_FALSE(get(u"//h.example/app/..%2F..%2f%2E./secret"_s));
    EXPECT_FALSE(plinth->isResourceInstalled(u"//h.example/app/../../../secret"_s));
    EXPECT_EQ(get(u"https://h.example/app/b.js"_s), "b");
    EXPECT_EQ(plinth->store().statistics.needReinstallApps(), QStringList());
    EXPECT_FALSE(get(u"https://h.example/app/a.js"_s));
    EXPECT_EQ(plinth->store().statistics.needReinstallApps(), QStringList("shop"));
}

TEST_F(Serving, DocumentsCantNameFoldersOutsideTheCache) {
    start();
    write(root("x/1/a.js"), "x");
    plinth->store().packages.updateConfig(object(
        R"({"v":"1","apps":{"../x":{"v":"1","s":1,"installedSeq":1,"installedVersion":"1","mappingUrl":"//h/"},
            "y":{"v":"../x","s":1},"z":{"v":"1","s":1}}})"));
    EXPECT_EQ(plinth->store().packages.current()->config.apps.keys(), QStringList("z"));
    write(settings.preloadArchive, service::packages::zip({{"../out", "x"}, {"/tmp/out", "x"}, {"in", "x"}}));
    settings.appVersion = u"2"_s;
    start();
    EXPECT_FALSE(QFile::exists(root("staging/out")));
}

TEST_F(Serving, RulesThatAreWrongChangeNothing) {
    ship({{"a.js", "a"}});
    start();
    const QByteArray file = read(root("config/prefixes.config"));
    const auto error =
        plinth->store().updatePrefixes(object(R"({"v":"200","prefixes":{"//h.example/x/":{"js/":5}}})"));
    EXPECT_EQ(error->code, PlinthInvalidRule);
    EXPECT_EQ(get(u"//h.example/app/a.js"_s), "a");
    EXPECT_EQ(read(root("config/prefixes.config")), file);
    write(root("new.json"), R"({"v":"200","prefixes":{"//h.example/x/":{"*":"x"}}})");
    EXPECT_FALSE(plinth->updater().updatePrefixWithURL(QUrl::fromLocalFile(root("new.json")).toString(), {}));
    EXPECT_EQ(plinth->store().prefixes()->version, "200");
}

TEST_F(Serving, ShippedPackagesGiveWayToNewerOnes) {
    write(settings.preloadArchive, "cut off");
    start();
    ship({{"a.js", "7"}});
    start(); // tries again
    EXPECT_EQ(get(u"//h.example/app/a.js"_s), "7");
    ship({{"a.js", "6"}}, 6, "50");
    settings.appVersion = u"2"_s;
    start();
    EXPECT_EQ(get(u"//h.example/app/a.js"_s), "7");
    EXPECT_EQ(plinth->store().prefixes()->version, "100");
    ship({{"a.js", "8"}}, 8);
    start(); // the same application
    EXPECT_EQ(get(u"//h.example/app/a.js"_s), "7");
    settings.appVersion = u"3"_s;
    start();
    EXPECT_EQ(get(u"//h.example/app/a.js"_s), "8");
    EXPECT_TRUE(QDir(root("staging")).entryList({"??????"}, QDir::Dirs).isEmpty());
}

TEST_F(Serving, AListSaysWhatIsWrongWithIt) {
    const auto list = [](const std::string& json) {
        const auto digest =
            QCryptographicHash::hash(QByteArray::fromStdString(json), QCryptographicHash::Md5);
        const auto signature = service::packages::sign(digest.toHex().toStdString());
        return json + "||x|" + QByteArray::fromStdString(signature).toBase64().toStdString();
    };
    const std::string json = R"({"js/a.js":{"v":"ee2a23d5db9d5db59783006619877c9f"}})";
    const auto signedWith = [&](const std::string& signature) {
        return json + "|||" + QByteArray::fromStdString(signature).toBase64().toStdString();
    };
    const std::string digest = "38e9433aff6d3adbbf8683d7f0ad7132";
    const std::string algorithm("\x30\x20\x30\x0c\x06\x08\x2a\x86\x48\x86\xf7\x0d\x02\x05\x05\x00\x04\x10",
                                18);
    // Fills the whole block, so that its padding isn't the service's own.
    std::string padded = "\1" + std::string(256 - 3 - digest.size(), '\xff') + '\0' + digest;
    padded[100] = '\xfe';
    std::string changed = list(json);
    changed[3] = 'J';
    const struct {
        std::string content;
        qint64 error;
    } cases[] = {
        {list(json), 0},
        {signedWith(service::packages::sign(digest)), 0},
        {json, 202},
        {json + "|||", 202},
        {"||x|" + digest, 202},
        {changed, 203},
        {signedWith(service::packages::sign(digest).substr(1)), 203},
        {signedWith(std::string(256, '\xff')), 203},
        {signedWith(service::packages::sign(algorithm + QByteArray::fromHex(digest.c_str()).toStdString())),
         203},
        {signedWith(service::packages::sign(padded)), 203},
        {list("{"), 204},
        {list("[]"), 205},
        {list(R"({"a":"b"})"), 206},
        {list(R"({"a":{}})"), 207}};
    const PackageSignature signature(settings.certificate);
    for (const auto& [content, error] : cases) {
        write(folder.filePath(u"app-res.gsc"_s), content);
        const PlinthResource resource(folder.path(), u"shop"_s, 7, signature);
        EXPECT_EQ(resource.error() ? resource.error()->code : 0, error) << content;
    }
    EXPECT_FALSE(PackageSignature("").verify(digest.c_str(), QByteArray(256, 'x')));
}
