/*
 * Runs package and configuration updates against a service inside the test process and checks what
 * ends up on disk and what pages can read. A typical test publishes packages, calls start(), then
 * update(), and compares page() and installedSeq() with the content published. asked() gives the
 * requests made since it was last called, so its calls split a test into passes. For a second pass
 * a test publishes a higher seq and raises the service's version as well. Other tests use the
 * parts directly: unzipping, picture decoding, merging, installing, the priority queue and the
 * choice of apps to keep.
 */
#include "UpdatesFixture.h"

#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/LQHTTPManager.h"
#include "WebCache/Files/Unzip.h"
#include "WebCache/Operation/QZVDownloadTask.h"
#include "WebCache/PlinthError.h"
#include "WebCache/Reader/PlinthAppReader.h"
#include "WebCache/Update/InstallPackage.h"
#include "WebCache/Update/MergeIncrement.h"
#include "WebCache/Update/PlinthEncryption.h"
#include "WebCache/Update/PlinthPreviewContext.h"
#include "platform/Reachability.h"

#include <QDir>
#include <QDirIterator>

#include <future>
#include <latch>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

QByteArray hex(const char* digits) {
    return QByteArray::fromHex(digits);
}

} // namespace

// One app goes through four packages and a withdrawal on the same disk. Requests for documents
// read as kind/from-to: 0/0-0 comes first, then kinds 1, 5 and 7 are asked for from the version
// held to the new one, so 0-2000 at first and 2000-3000 afterwards.
TEST_F(Updates, FromAnEmptyDiskToThePageAndItsChanges) {
    publish("shop", 7, {{"a.js", "a7"}, {"b.js", "b"}, {"old.js", "old"}});
    start();
    update();
    EXPECT_THAT(asked(), ElementsAre("0/0-0", "1/0-2000", "5/0-2000", "7/0-2000", "app-7.zip"));
    EXPECT_EQ(page("shop/a.js"), "a7");
    publish("shop", 8, {{"a.js", "a8"}, {"b.js", "b"}, {"new/c.js", "c"}});
    packages().setVersion("3000");
    update();
    EXPECT_THAT(asked(), ElementsAre("0/0-0", "1/2000-3000", "5/2000-3000", "7/2000-3000", "app-8-incr.zip"));
    start(); // as after a restart
    // The new instance has only the disk to go by. a.js comes from the increment, b.js is carried
    // over from seq 7, new/c.js is added and old.js is gone, hence "a8bcnone"; page() gives "none"
    // for what isn't there.
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js") + page("shop/new/c.js") + page("shop/old.js"),
              "a8bcnone");
    settle();
    // The seq goes up to 9 while the content goes back to that of seq 7. Leftovers of seq 8 would
    // show, as b.js and new/c.js have to go and old.js has to return.
    publish("shop", 9, {{"a.js", "a7"}, {"old.js", "old"}}); // as in the first package
    packages().setVersion("3500");
    update();
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js") + page("shop/new/c.js") + page("shop/old.js"),
              "a7nonenoneold");
    // The version changes from 1.0 to 1.1, so the whole app-10.zip is asked for instead of an
    // increment, and the folder of the old version must not stay behind.
    publish("shop", 10, {{"a.js", "a10"}}, 5, "1.1");
    packages().setVersion("4000");
    update();
    EXPECT_EQ(asked().back(), "app-10.zip");
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js"), "a10none");
    EXPECT_EQ(QDir(root("apps/shop")).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("1.1"));
    // Only the downloads folder may remain, so no half-built package is left in staging after the
    // installs.
    EXPECT_EQ(QDir(root("staging")).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("downloads"));
    packages().withdraw("shop");
    packages().setVersion("5000");
    update();
    update(); // the rules withdraw it, the next pass removes it
    EXPECT_FALSE(QFile::exists(root("apps/shop")));
}

TEST_F(Updates, PicturesCarryPackages) {
    // The picture is named after the seq in decimal: 0x1ff is 511, hence 511.png. The flag is
    // 0x10000 on top of the 5 that other tests use.
    publish("shop", 0x1ff, {{"a.js", "a"}}, 0x10005);
    start();
    update();
    EXPECT_EQ(asked().back(), "511.png");
    EXPECT_EQ(page("shop/a.js"), "a");

    const QByteArray empty = hex("89504e470d0a1a0a0000001049454e44d41d8cd98f00b204e9800998ecf8427e0637cb56");
    const QByteArray zip = hex("89504e470d0a1a0a0000002649454e4476cdb2bad9582d23c1f6f4d868218d6cafb4faf9") +
                           QByteArray(18, '\xff') + hex("274502c2");
    // Overwrites bytes in a copy of zip. Two digits make one byte, so "0000000f" replaces four
    // bytes and "00" one; the length stays the same, which keeps these cases apart from the
    // chopped one.
    const auto changed = [&](qsizetype position, const char* bytes) {
        return QByteArray(zip).replace(position, qsizetype(strlen(bytes) / 2), hex(bytes));
    };
    // An error of 0 means that an archive came out. A missing last byte gives 3104, while a
    // changed last byte gives 3105. The case with leading zero bytes needs the _ba literal,
    // because a plain const char* would end at the first of them.
    const struct {
        QByteArray picture;
        qint64 error;
    } cases[] = {{empty, 0},
                 {zip, 0},
                 {zip.chopped(1), 3104},
                 {changed(8, "0000000f"), 3103},
                 {changed(8, "ffffffff"), 3104},
                 {changed(zip.size() - 1, "00"), 3105},
                 {"PNG", 3101},
                 {"abcIEND", 3102},
                 {"", 3101},
                 {"\0\0\0\0IEND"_ba, 3103}};
    PlinthAppConfig app;
    app.seq = 0x1ff;
    for (const auto& [picture, error] : cases) {
        const auto archive = PlinthEncryption::decryptTypeA(picture, app);
        const auto* const found = std::get_if<LQError>(&archive);
        EXPECT_EQ(found ? found->code : 0, error) << picture.toHex().toStdString();
    }
    // The very picture that has just been decoded with seq 0x1ff is refused with 3001 for seq 0,
    // so the result depends on the config and not on the picture alone.
    app.seq = 0;
    EXPECT_EQ(std::get<LQError>(PlinthEncryption::decryptTypeA(zip, app)).code, 3001);
}

// The limit covers more than the content: two entries of 600 bytes need 1200 + 2 * 4096 = 9392
// bytes. With 9392 the archive unpacks, with 9391 it fails. unzip() returns an error or nothing,
// so EXPECT_FALSE stands for success.
TEST_F(CacheFixture, APackageCantFillTheDisk) {
    const QString archive = folder.filePath(u"a.zip"_s);
    write(archive, service::packages::zip({{"a", std::string(600, 'a')}, {"b", std::string(600, 'b')}}));
    EXPECT_FALSE(unzip(archive, folder.filePath(u"whole"_s), 1200 + 2 * 4096));
    EXPECT_EQ(unzip(archive, folder.filePath(u"cut"_s), 1199 + 2 * 4096)->code, PlinthUnzipFailed);
    // Neither entry has content, and two entries at 4096 each would need only 8192. That 16384 is
    // still too little shows that the folders within a path count as well.
    write(archive, service::packages::zip({{"a/b/c/", ""}, {"d", ""}}));
    EXPECT_EQ(unzip(archive, folder.filePath(u"empty"_s), 4 * 4096)->code, PlinthUnzipFailed);
    const QString list = QZVPackageFile::resourceList(folder.path());
    write(list, service::packages::signedList({{"a", "b"}}));
    const PackageSignature signature(settings.certificate);
    EXPECT_FALSE(PlinthResource(folder.path(), u"a"_s, 1, signature).error());
    // The list was accepted a moment ago, so its size alone, one byte over the limit, has to cause
    // the format error.
    ASSERT_TRUE(QFile::resize(list, QZVPackageFile::maxListSize + 1));
    EXPECT_EQ(PlinthResource(folder.path(), u"a"_s, 1, signature).error()->code, PlinthListFormat);
}

TEST_F(CacheFixture, DamagedPackagesDoNoHarm) {
    const std::string archive =
        service::packages::zip(service::packages::package({{"a.js", "a"}, {"folder/b.js", "b"}}, "//h/"));
    const std::string picture = service::packages::hideInPicture(archive, 3);
    const std::string list = service::packages::signedList({{"a", "b"}});
    const PackageSignature signature(settings.certificate);
    // The fixed seed makes each run damage the same bytes, so a failure can be repeated.
    std::minstd_rand random(1);
    // Writes one to four random bytes and, one time in four, also cuts the content at a random
    // length, which may be 0. A random byte can equal the old one, so now and then the content
    // stays as it was.
    const auto damaged = [&](std::string content) {
        for (auto changes = random() % 4 + 1; changes > 0; --changes)
            content[random() % content.size()] = char(random());
        return content.substr(0, random() % 4 ? content.size() : random() % content.size());
    };
    // Results are thrown away on purpose, as damaged input may still be accepted; what counts is
    // that each call returns. The archive goes to in/here so that a look into "in" shows whatever
    // lands beside the target: there may be nothing, or "here" and no more.
    for (int i = 0; i < 500; ++i) {
        const QTemporaryDir place;
        write(place.filePath(u"a.zip"_s), damaged(archive));
        (void)unzip(place.filePath(u"a.zip"_s), place.filePath(u"in/here"_s));
        EXPECT_THAT(QDir(place.filePath(u"in"_s)).entryList(QDir::NoDotAndDotDot | QDir::AllEntries),
                    testing::AnyOf(QStringList(), QStringList("here")));
        (void)PlinthEncryption::decryptTypeA(QByteArray::fromStdString(damaged(picture)), {});
        write(QZVPackageFile::resourceList(place.path()), damaged(list));
        (void)PlinthResource(place.path(), u"a"_s, 1, signature).verifyResources(place.path());
    }
}

TEST_F(Updates, AFailureLeavesWhatIsInstalled) {
    publish("shop", 7, {{"a.js", "a7"}});
    start();
    update();
    std::string answer;
    int status = 200;
    // The handler holds answer and status by reference, so the loop below changes what this one
    // route gives without registering it again.
    service.server().Get("/broken/app/shop/app-8-incr.zip", [&](const auto&, auto& response) {
        response.status = status;
        response.set_content(answer, "application/zip");
    });
    const std::string archive =
        service::packages::zip(service::packages::package({{"a.js", "a8"}}, "//h.example/shop/"));
    // The content is replaced after package() has made its signed list, so the archive unpacks
    // well but a.js no longer matches the list.
    Files changed = service::packages::package({{"a.js", "a8"}}, "//h.example/shop/");
    changed["a.js"] = "evil";
    const Files older = service::packages::package({{"a.js", "a6"}}, "//h.example/shop/", {}, 6);
    Files nowhere = service::packages::package({{"a.js", "a8"}}, "");
    // The codes show how far an answer got: 109 for the status 404, 108 for an empty body, 105 for
    // something that is no archive and 106 for an archive with the byte at 60 replaced. 201, 209,
    // 203 and 111 belong to archives that unpack but whose content is refused, such as a package
    // of seq 6 where 8 is wanted.
    const struct {
        std::string answer;
        int status;
        qint64 error;
    } cases[] = {{"", 404, 109},
                 {"", 200, 108},
                 {"no archive", 200, 105},
                 {archive.substr(0, 60) + 'x' + archive.substr(61), 200, 106},
                 {service::packages::zip({{"a.js", "a8"}}), 200, 201},
                 {service::packages::zip(changed), 200, 209},
                 {service::packages::zip(older), 200, 203},
                 {service::packages::zip(nowhere), 200, 111}};
    (void)plinth->store().packages.updateSync([&](PlinthPackageConfigBuilder& builder) {
        // Written straight into the store, so no documents need to be published. The rules stay at
        // seq 8 and the install at 7 through the whole loop, so each updateApp() asks for the same
        // increment again.
        builder.config.apps[u"shop"_s].seq = 8;
        builder.config.apps[u"shop"_s].zipPrefix = settings.zipPrefix + u"broken/"_s;
    });
    for (const auto& failure : cases) {
        answer = failure.answer;
        status = failure.status;
        const auto operation = plinth->updates().updateApp(u"shop"_s);
        settle();
        // This has to be an ASSERT, since the next line reads the code through the pointer.
        ASSERT_TRUE(operation->error()) << failure.error;
        EXPECT_EQ(operation->error()->code, failure.error) << operation->error()->message.toStdString();
        EXPECT_EQ(page("shop/a.js"), "a7");
        EXPECT_EQ(installedSeq("shop"), 7);
    }
}

// Killed between the change of places and the table that tells of it.
TEST_F(Updates, AfterACrashAWholeVersionIsServed) {
    publish("shop", 7, {{"a.js", "a7"}, {"b.js", "b7"}});
    start();
    update();
    // Keeps the table as it was at seq 7, to be put back later beside the folder of seq 8.
    const QByteArray table = read(root("apps/h5-apps.gsc"));
    publish("shop", 8, {{"a.js", "a8"}, {"b.js", "b8"}});
    packages().setVersion("3000");
    update();
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js"), "a8b8");
    // The running instance must end before the old table is written; start() then has to take its
    // state from the disk.
    plinth.reset();
    write(root("apps/h5-apps.gsc"), table.toStdString());
    start();
    // The table says 7 while the folder already holds seq 8. Pages may get either version but not
    // a mixture such as "a8b7"; the next update brings the table in line with the folder.
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js"), "a8b8");
    EXPECT_EQ(installedSeq("shop"), 7);
    update();
    EXPECT_EQ(installedSeq("shop"), 8);
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js"), "a8b8");

    // A table that can't be written: the old version comes back.
    const auto app = *plinth->store().app(u"shop"_s);
    write(root("staging/new/a.js"), "a9");
    QFile::remove(root("apps/h5-apps.gsc"));
    // A folder with something in it stands where the table belongs, so a file can neither be
    // written there nor renamed over it. installPackage() must report an error, and a8 must be
    // readable again instead of a9.
    ASSERT_TRUE(QDir().mkpath(root("apps/h5-apps.gsc/in the way")));
    EXPECT_TRUE(installPackage(plinth->store(), app, root("staging/new"), [](auto&) {}));
    EXPECT_EQ(page("shop/a.js"), "a8");
}

TEST_F(Updates, AnIncrementChangesNothingOutside) {
    write(root("other/a.js"), "other");
    write(root("v1/a.js"), "1");
    write(root("v1/b.js"), "1");
    write(root("v1/folder/c.js"), "1");
    write(root("incr/a.js"), "2");
    write(root("incr/folder/d.js"), "2");
    PlinthAppInfo info;
    // Two of the names lead outside, one by a relative and one by an absolute path, and one
    // doesn't exist. Only b.js may take effect, and only in the merged copy: "other11" means that
    // the outside file and both files of v1 are as before.
    info.removedRes = QStringList{"../other/a.js", "b.js", "/" + root("other/a.js"), "missing"};
    mergeIncrement(root("v1"), root("incr"), info, root("merged"));
    EXPECT_EQ(read(root("other/a.js")) + read(root("v1/a.js")) + read(root("v1/b.js")), "other11");
    QStringList files;
    for (QDirIterator each(root("merged"), QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
        files << each.next().mid(root("merged/").size());
    // QDirIterator promises no order, so the names are sorted before they are compared.
    // folder/c.js comes from the old version and folder/d.js from the increment: folders are
    // merged, not replaced.
    files.sort();
    EXPECT_EQ(files, QStringList({"a.js", "folder/c.js", "folder/d.js"}));
    EXPECT_EQ(read(root("merged/a.js")), "2");
}

TEST_F(Updates, ADamagedPackageIsReplaced) {
    publish("shop", 7, {{"a.js", "a"}, {"b.js", "b"}});
    packages().setSettings(R"({"verifySampleRate":{"shop":1}})");
    start();
    update();
    // Changes the installed folder behind the store's back: one listed file gets other content and
    // one file is added that the package never had.
    write(root("apps/shop/1.0/a.js"), "damaged");
    write(root("apps/shop/1.0/added.js"), "added");
    EXPECT_EQ(page("shop/a.js"), "none");
    // The repair falls due but its download fails with 503. The damaged package must not be
    // removed before a new one is there, or b.js would be lost too.
    service.setFault("/app/", {.status = 503});
    makeRepairDue();
    update();
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js"), "noneb"); // what is whole stays until then
    service.clearFaults();
    start();
    // makeRepairDue() isn't called a second time, so the need for a repair has to outlive both the
    // failed attempt and the restart. That added.js is gone shows that the folder was replaced
    // rather than patched.
    update();
    EXPECT_EQ(page("shop/a.js"), "a");
    EXPECT_FALSE(QFile::exists(root("apps/shop/1.0/added.js")));
}

// After a change of its kind, or when somebody removed it.
TEST_F(Updates, AnAppWithoutItsFolderGetsTheWholePackage) {
    publish("shop", 7, {{"a.js", "a7"}, {"b.js", "b"}});
    start();
    update();
    // 0x15 is 5 with 0x10 added, so the flag gains that bit with seq 8 and loses it again with seq
    // 9. Either way the whole package is asked for, although an older one is installed. The
    // versions become 8000 and 9000, each higher than the last.
    for (const auto& [seq, flag] : {std::pair(8, 0x15U), {9, 5U}}) {
        publish("shop", seq, {{"a.js", "a" + std::to_string(seq)}, {"b.js", "b"}}, flag);
        packages().setVersion(std::to_string(seq * 1000));
        update();
        EXPECT_EQ(asked().back(), "app-" + std::to_string(seq) + ".zip");
    }
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js"), "a9b");
    // The store still takes seq 9 for installed, and nothing new is published; only the repair can
    // notice that the folder is missing.
    ASSERT_TRUE(QDir(root("apps/shop")).removeRecursively());
    makeRepairDue();
    update();
    EXPECT_EQ(page("shop/a.js") + page("shop/b.js"), "a9b");
}

TEST_F(Updates, ReadersMeetAWholeVersionWhileItIsReplaced) {
    packages().setSettings(R"({"verifySampleRate":{"shop":1}})");
    publish("shop", 1, {{"a.js", "1"}});
    start();
    update();
    // Counts the reads that found nothing. It is atomic because two threads add to it, and it is
    // declared outside the block so that it outlives them.
    std::atomic<int> missing = 0;
    {
        const auto read = [&](const std::stop_token& stop) {
            while (!stop.stop_requested())
                missing += page("shop/a.js") == "none";
        };
        // At the end of the block the destructors of the jthreads request a stop and join, so no
        // reader is running when missing is checked.
        const std::jthread one(read), other(read);
        for (int seq = 2; seq < 8; ++seq) {
            publish("shop", seq, {{"a.js", std::to_string(seq)}});
            packages().setVersion(std::to_string(seq * 1000));
            update();
        }
    }
    EXPECT_EQ(page("shop/a.js"), "7");
    EXPECT_EQ(missing, 0);
    // A reader that met files of one version with the list of another could have reported the app
    // as damaged, so this list has to stay empty too.
    EXPECT_EQ(plinth->store().statistics.needReinstallApps(), QStringList());
}

TEST_F(Updates, ADownloadCantFillTheDisk) {
    service.server().Get("/long", [](const auto&, auto& response) {
        response.set_content(std::string(300'000, 'a'), "application/zip");
    });
    const QString path = folder.filePath(u"long"_s);
    QZVDownloadTask task{QUrl(QString::fromStdString(service.baseUrl()) + u"/long"_s), "test", path};
    // The body has 300'000 bytes: one over the limit is an error, exactly at the limit is a whole
    // download.
    task.limit = 299'999;
    EXPECT_TRUE(task.run({}).error);
    // The partial file may disappear a little after run() has returned, so the test waits for it
    // instead of looking once.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !QFile::exists(path); }));
    task.limit = 300'000;
    EXPECT_TRUE(task.run({}).whole);
}

TEST_F(Updates, FoldersThatSomebodyRemovedComeBack) {
    publish("shop", 7, {{"a.js", "a7"}});
    start();
    update();
    // No start() follows, so the running instance itself must make its folders again, and it can't
    // build on the seq 7 it had installed.
    ASSERT_TRUE(QDir(settings.rootFolder).removeRecursively());
    publish("shop", 8, {{"a.js", "a8"}});
    packages().setVersion("3000");
    update();
    EXPECT_EQ(page("shop/a.js"), "a8");
}

// Nobody signed what says which files to remove, nor what lies beside the signed files.
TEST_F(Updates, AnIncrementCantGetRidOfTheSignedList) {
    publish("shop", 7, {{"a.js", "a7"}, {"b.js", "b"}});
    // The first five cases spell the list's name, or the folder itself, in ways that lead to the
    // same place. The last two remove nothing that exists and rely on the unsigned files alone,
    // once in an increment and once in a whole package.
    const struct {
        const char* list;
        int sampleRate;
        const char* version = "1.0"; // another: a whole package
    } cases[] = {{"app-res.gsc", 1}, {"./app-res.gsc", 1}, {".//app-res.gsc", 1}, {"app-res.gsc/", 1},
                 {".", 1},           {"missing", 0},       {"missing", 0, "1.1"}};
    for (const auto& [list, sampleRate, version] : cases) {
        // Each case starts on an empty disk of its own. The path grows by five characters each
        // time, which also gives every case its own "hostile" number below, so a handler from an
        // earlier case can't answer.
        settings.rootFolder += u"-next"_s;
        start();
        update();
        Files increment = service::packages::package({{"a.js", "a8"}}, "//h.example/shop/", {list});
        // Put in after package() has signed the rest, so its own list doesn't cover these files.
        increment["b.js"] = increment["c.js"] = "evil";
        // Rightly signed, but of another package.
        increment["app-res-incr.gsc"] = service::packages::signedList({{"b.js", "evil"}, {"c.js", "evil"}});
        const std::string place = "hostile" + std::to_string(settings.rootFolder.size());
        service.server().Get('/' + place + "/app/shop/app-8(-incr)?.zip",
                             [archive = service::packages::zip(increment)](const auto&, auto& response) {
                                 response.set_content(archive, "application/zip");
                             });
        (void)plinth->store().packages.updateSync([&](PlinthPackageConfigBuilder& builder) {
            builder.config.apps[u"shop"_s].seq = 8;
            builder.config.apps[u"shop"_s].version = QString::fromLatin1(version);
            builder.config.apps[u"shop"_s].zipPrefix =
                settings.zipPrefix + QString::fromStdString(place) + u'/';
        });
        plinth->store().common.updateConfig({{"verifySampleRate"_L1, QJsonObject{{"shop"_L1, sampleRate}}}});
        (void)plinth->updates().updateApp(u"shop"_s);
        settle();
        // Three outcomes are allowed: the new a.js without b.js, the new a.js with the old b.js,
        // or the update refused as a whole. "evil" appears in none of them, and c.js is missing
        // from all.
        EXPECT_THAT((page("shop/a.js") + page("shop/b.js") + page("shop/c.js")).toStdString(),
                    testing::AnyOf("a8nonenone", "a8bnone", "a7bnone"))
            << list;
        EXPECT_FALSE(plinth->isResourceInstalled(u"https://h.example/shop/c.js"_s)) << list;
    }
}

TEST_F(Updates, ThePassHasABudgetAndAnOrder) {
    // The flags come out as 5, 4, 3, 9 and 1 for a to e, so the order by priority differs from the
    // order of publishing. With a limit of 2, one pass gets d and a.
    for (const char* name : {"a", "b", "c", "d", "e"})
        publish(name, 1, {{"a.js", name}}, name[0] == 'd' ? 9 : unsigned('f' - name[0]));
    packages().setSettings(R"({"packageDownloadLimit":2})");
    start();
    update();
    EXPECT_THAT(asked(), ElementsAre("0/0-0", "1/0-2000", "5/0-2000", "7/0-2000", "app-1.zip", "app-1.zip"));
    EXPECT_EQ(installedSeq("d") + installedSeq("a"), 2); // priority 9 and 5
    // What is to be removed goes first, then what somebody asked for; all who ask
    // for the same app get one answer.
    service.setFault("/app/", {.delay = std::chrono::milliseconds(100)});
    std::atomic<int> ends = 0;
    // The delay of 100 ms keeps downloads under way long enough for the calls below to queue up
    // behind them.
    const auto first = plinth->updates().updateApp(u"b"_s);
    const auto waiting = plinth->updates().updateApp(u"e"_s);
    EXPECT_EQ(plinth->updates().updateApp(u"e"_s), waiting);
    // Both callers attach to the operation that is already waiting; each continuation runs, so
    // ends becomes 2 although e is fetched once.
    for (int caller = 0; caller < 2; ++caller)
        plinth->updates().updateApp(u"e"_s)->finally([&](const QZVOperation& update) {
            ends += update.succeeded();
            return QZVOperation::Result();
        });
    (void)plinth->store().packages.updateSync(
        [](PlinthPackageConfigBuilder& builder) { builder.setStatus(u"a"_s, PlinthAppConfig::Ignored); });
    std::atomic<bool> wasRemovedBefore = false;
    std::atomic<int> calls = 0;
    // Called when e has been updated. If the folder of a is gone by then, the removal went first,
    // although e was asked for earlier. The same listener is registered twice and must be called
    // once.
    const auto listener = std::make_shared<const std::function<void(const QString&)>>([&](const QString&) {
        wasRemovedBefore = !QFile::exists(root("apps/a"));
        ++calls;
    });
    for (int i = 0; i < 2; ++i)
        plinth->updates().registerUpdateListener(u"e"_s, listener);
    plinth->updates().update();
    settle();
    EXPECT_EQ(ends, 2);
    EXPECT_TRUE(first->succeeded());
    EXPECT_TRUE(wasRemovedBefore);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(installedSeq("b") + installedSeq("e"), 2);
    // c has priority 3 and e only 1, yet e is installed and c isn't, because somebody asked for e.
    EXPECT_EQ(installedSeq("c"), 0); // waits for the next pass
    EXPECT_FALSE(plinth->updates().updateApp(u"unknown"_s));
}

TEST_F(Updates, ACutDownloadGoesOnWhereItEnded) {
    // Random bytes hardly compress, so the package stays well above the 100'000 bytes after which
    // the service cuts the answer.
    std::string noise(200'000, 'x');
    std::minstd_rand random(1);
    std::ranges::generate(noise, [&] { return char(random()); });
    // In the first round the package stays the same between the cut and the next attempt. In the
    // second it changes under the same name, so the old part joined to the new rest would give
    // wrong content. The new version, "2", makes it a whole package instead of an increment.
    for (const bool isChanged : {false, true}) {
        publish("shop", 7 + isChanged, {{"a.js", noise}}, 5, isChanged ? "2" : "1");
        packages().setVersion(isChanged ? "3000" : "2000");
        service.setFault("/app/", {.cutAfter = 100'000});
        start();
        update();
        EXPECT_EQ(installedSeq("shop"), isChanged ? 7 : 0);
        service.clearFaults();
        if (isChanged) {
            noise[5] = char(noise[5] + 1);
            publish("shop", 8, {{"a.js", noise}}, 5, "2");
        }
        // Clears the cut request, so that at(0) below is the first one of the second attempt. It
        // must carry a Range header even when the package has changed.
        service.clearRequests();
        update();
        EXPECT_TRUE(service.requests("/app/").at(0).headers.contains("Range"));
        EXPECT_EQ(page("shop/a.js").toStdString(), noise);
    }
}

TEST_F(Updates, TheApplicationsEndDoesntWaitForTheNetwork) {
    publish("shop", 7, {{"a.js", "a"}});
    // The service's thread may use them after this test.
    const auto asked = std::make_shared<std::latch>(1), ended = std::make_shared<std::latch>(1);
    service.server().Get("/held/app/shop/app-7.zip", [=](const auto&, auto&) {
        asked->count_down();
        ended->wait();
    });
    settings.zipPrefix += u"held/"_s;
    start();
    plinth->forceUpdate();
    asked->wait();
    // The handler is still held here. If the end waited for the download, this would never return,
    // and the latch that frees the handler would not be counted down.
    plinth.reset();
    ended->count_down();
}

TEST_F(Updates, DocumentsComeAtOnce) {
    const auto all = std::make_shared<std::latch>(3);
    std::atomic<int> together = 0;
    service.server().Get(R"(/together/(\d)/.+)", [&, all](const auto& request, auto& response) {
        response.set_content(R"({"v":"2000","common":"2000","package":"2000","prefixes":"2000"})", "");
        if (request.matches[1] == "0")
            return;
        // Each of the three requests is held until all of them have arrived. Fetched one after
        // another, the first would run into the time limit of qWaitFor and together would stay
        // below 3, so the test fails instead of hanging.
        all->count_down();
        together += QTest::qWaitFor([&] { return all->try_wait(); });
    });
    settings.configPrefix = QString::fromStdString(service.baseUrl()) + u"/together/"_s;
    start();
    update();
    EXPECT_EQ(together, 3);
}

TEST_F(Updates, AServiceOnAnyPortBringsItsPages) {
    const auto site = service::packages::site();
    write(settings.preloadArchive, service::packages::preload({{"pages", site}}));
    start();
    const QString path = u"/app/PeloraDesktop/"_s + QString::fromStdString(site.files.begin()->first);
    EXPECT_TRUE(plinth->isResourceInstalled(u"https://h5.pelora.example"_s + path));
    settle();
    for (int i = 0; i < 2; ++i) { // each on a port of its own
        service::DevelopmentService other;
        other.packages().publishSite();
        serve(QString::fromStdString(other.baseUrl()) + u'/');
        start();
        update();
        EXPECT_TRUE(plinth->isResourceInstalled(QString::fromStdString(other.baseUrl()) + path));
        // Must end before the loop body does, because that destroys the service this instance
        // talks to.
        plinth.reset();
    }
}

TEST_F(Updates, AServiceOnThisMachineNeedsNoNetwork) {
    publish("shop", 7, {{"a.js", "a"}});
    start();
    emit platform::Reachability::instance().changed(platform::Reachability::Network::none);
    update();
    EXPECT_EQ(page("shop/a.js"), "a");
}

TEST_F(Updates, ShippedRulesGiveWayToLaterOnesAndToAnyServices) {
    packages().setVersion("0"); // no news yet: pages look for them, and the service's rules win
    // Both rounds share one root folder, so the second start finds the rules of the first on disk
    // and must still take the shipped ones with the higher seq. Both are far above the seq 3
    // published below, which has to get through all the same.
    for (const int seq : {1'700'000'000, 1'700'000'001}) {
        const std::string name = "pages" + std::to_string(seq);
        const service::packages::App app{seq, "1", "//h.example/" + name + '/', {{"a.js", name}}};
        write(settings.preloadArchive, service::packages::preload({{name, app}}));
        settings.appVersion = QString::number(seq);
        start();
        EXPECT_EQ(page((name + "/a.js").c_str()), name.c_str());
    }
    publish("shop", 3, {{"a.js", "shop"}});
    packages().setVersion("2000");
    update();
    EXPECT_EQ(page("shop/a.js"), "shop") << "from a service whose rules are older";
}

TEST_F(Updates, PagesBringOptionalAppsIn) {
    packages().publish("opt", {3, "1", "//h.example/opt/", {{"a.js", "opt"}}, 5, true});
    start();
    update();
    EXPECT_EQ(installedSeq("opt"), 0);
    // This failed read is what makes the app wanted: the first pass left it out, and the next one
    // asks for its app.json and then for the package.
    EXPECT_EQ(page("opt/a.js"), "none");
    // Drops the requests of the first pass, so that the comparison below covers the second alone.
    asked();
    packages().setVersion("3000");
    update();
    EXPECT_THAT(asked(),
                ElementsAre("0/0-0", "1/2000-3000", "5/2000-3000", "7/2000-3000", "app.json", "app-3.zip"));
    EXPECT_EQ(page("opt/a.js"), "opt");
}

TEST_F(Updates, ManyOptionalAppsAreAskedForByAList) {
    const auto publishOptional = [&](int number, int seq) {
        const std::string name = "opt" + std::to_string(number);
        packages().publish(name, {seq, "1", "//h.example/" + name + '/', {{"a.js", name}}, 5, true});
    };
    for (int i = 0; i < 11; ++i)
        publishOptional(i, 3);
    start();
    update();
    for (int i = 0; i < 11; ++i)
        plinth->store().registerApp(u"opt%1"_s.arg(i));
    packages().setVersion("3000");
    update();
    EXPECT_EQ(installedSeq("opt10"), 3);
    asked();
    publishOptional(10, 4);
    packages().setVersion("4000");
    update();
    // With eleven registered apps a document of kind 6 is asked for, which a single optional app
    // doesn't cause. Only one app.json follows, as only opt10 has changed.
    EXPECT_THAT(asked(), ElementsAre("0/0-0", "1/3000-4000", "5/3000-4000", "7/3000-4000", "6/0-4000",
                                     "app.json", "app-4-incr.zip"));
}

TEST_F(Updates, WithoutAValidKeyNothingIsFetched) {
    publish("shop", 7, {{"a.js", "a"}});
    start();
    update();
    // Without this, the requests of the first start would count in the check below.
    service.clearRequests();
    settings.appKey = u"12a4"_s;
    start();
    EXPECT_EQ(page("shop/a.js"), "a");
    settle();
    EXPECT_TRUE(service.requests().empty());
    settings.appKey = u"124"_s;
    start();
    EXPECT_EQ(page("shop/a.js"), "a"); // which is reason enough to look for news
    settle();
    EXPECT_FALSE(service.requests().empty());
}

TEST_F(Updates, WhoWantsAnUpdateDoesntWaitForPackages) {
    settings.status = PlinthSettings::PackageDownloads; // no documents
    PlinthStore store(settings);
    PlinthConfigUpdater updater(store);
    QZVOperationQueue queue;
    std::thread::id place;
    // The callback notes the thread it runs on. It writes to place, which is therefore declared
    // before the manager and outlives it.
    PlinthConfigManager manager(store, updater, queue, [&] { place = std::this_thread::get_id(); });
    manager.update(UpdateTrigger::User);
    EXPECT_TRUE(QTest::qWaitFor([&] { return queue.isIdle(); }));
    // A default id stands for no thread, so this shows that the callback ran at all; the next line
    // shows that it wasn't on the thread that asked.
    EXPECT_NE(place, std::thread::id());
    EXPECT_NE(place, std::this_thread::get_id());
}

TEST_F(Updates, DocumentsMayComeThroughTheGateway) {
    publish("shop", 7, {{"a.js", "a"}});
    LQHTTPManager::manager(); // knows the key that signs calls
    VNSDKConfiguration::shareInstance().setGateway(QUrl(QString::fromStdString(service.baseUrl())));
    settings.appKey.clear();
    settings.useWexoInterface = true;
    settings.wexoApi = u"config.get"_s;
    // An empty object makes the gateway fail with BUSY, and so would text that isn't valid JSON,
    // since it parses to an empty object. Anything else is sent as a success.
    const auto answer = [this](const char* data) {
        const QJsonObject document = QJsonDocument::fromJson(data).object();
        service.gateway().setHandler("config.get", [=](const auto&) {
            return document.isEmpty() ? service::GatewayAnswer::failure(u"BUSY"_s, u"later"_s)
                                      : service::GatewayAnswer{{u"SUCCESS::"_s}, document};
        });
    };
    answer(R"({"v":"2000","apps":{"shop":{"v":"1.0","f":5,"s":7}},
               "prefixes":{"//h.example/shop/":{"*":"shop"}},"package":"2000","common":"2000"})");
    start();
    update();
    EXPECT_EQ(page("shop/a.js"), "a");
    std::vector<QJsonObject> questions;
    for (const auto& call : service.gateway().calls("config.get"))
        questions.push_back(QJsonDocument::fromJson(call.data).object());
    const auto question = [](const char* kind, const char* next) {
        return QJsonObject{{"configType", kind}, {"snapshotId", "0"}, {"snapshotN", next}, {"target", "a"}};
    };
    // The first answer already names the versions and brings the apps and prefixes, so only kind 1
    // is still asked for, up to the 2000 just learned.
    EXPECT_THAT(questions, ElementsAre(question("5", "0"), question("1", "2000")));
    EXPECT_TRUE(service.requests("/biduzuvu/").empty());

    // The update runs on a thread of its own while this one keeps handling events in qWaitFor,
    // because the gateway's answer is brought by the main thread. A direct call from here would
    // block the very thread it waits for.
    const auto failure = [this] {
        auto result = std::async(std::launch::async,
                                 [this] { return plinth->updater().update(UpdateTrigger::User, {}); });
        EXPECT_TRUE(QTest::qWaitFor([&] { return result.wait_for(0s) == std::future_status::ready; }));
        return result.get().value_or(LQError());
    };
    answer("{}");
    EXPECT_EQ(failure().message, "Wexo request wexo://5/0-0/a error: BUSY later");
    // Not empty, so it counts as a success, but it has no "v"; the document must be refused and
    // the installed page must stay.
    answer(R"({"apps":{}})");
    EXPECT_EQ(failure().code, PlinthDocumentWithoutVersion);
    EXPECT_EQ(page("shop/a.js"), "a");

    // The end doesn't wait for an answer, nor for the main thread that would bring it.
    const auto ended = std::make_shared<std::latch>(1);
    service.gateway().reset();
    service.gateway().setHandler("config.get", [=](const auto&) {
        ended->wait();
        return service::GatewayAnswer::success();
    });
    plinth->forceUpdate();
    // The call has to be under way before the instance ends, or the test would not show that the
    // end leaves it behind.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !service.gateway().calls("config.get").empty(); }));
    plinth.reset();
    ended->count_down();

    settings.wexoApi.clear();
    start();
    EXPECT_EQ(failure().code, PlinthWexoFailed);
}

TEST_F(Updates, WithoutASignerOnlyShippedPackagesAreThere) {
    ship({{"a.js", "shipped"}, {"b.js", "b"}});
    packages().publish("shop", {8, "1.0", "//h.example/app/", {{"a.js", "new"}}});
    settings.certificate.clear();
    start();
    update();
    EXPECT_TRUE(service.requests("/app/").empty());
    EXPECT_FALSE(plinth->updates().updateApp(u"shop"_s));
    EXPECT_EQ(page("app/a.js"), "shipped");
    // Damages the shipped app. The repair must bring back "shipped" and not the "new" of the
    // service, so it takes the package that came with the application.
    write(root("apps/shop/1.0/a.js"), "");
    EXPECT_EQ(page("app/a.js"), "none");
    makeRepairDue();
    update();
    EXPECT_EQ(page("app/a.js") + page("app/b.js"), "shippedb");
}

TEST_F(Updates, ReadersAndDevelopersGetTheLatest) {
    publish("shop", 7, {{"a.js", "a"}});
    start();
    std::stop_source never;
    EXPECT_FALSE(plinth->updater().update(UpdateTrigger::User, never.get_token()));
    // While the reader exists, passes install nothing: seq stays 0 after update() below, until the
    // reader itself loads the app.
    auto reader = std::make_unique<PlinthAppReader>(*plinth, u"shop"_s);
    plinth->updates().update();
    settle();
    EXPECT_EQ(installedSeq("shop"), 0); // paused
    std::atomic<bool> loaded = false;
    reader->load([&](const auto& error) { loaded = !error; });
    settle();
    EXPECT_TRUE(loaded);
    EXPECT_EQ(reader->contentsAtPath(u"a.js"_s), "a");
    // From apps/shop/1.0 this path leads to apps/h5-apps.gsc, which exists, so the answer is empty
    // because the path leaves the app and not because the file is missing.
    EXPECT_FALSE(reader->contentsAtPath(u"../../h5-apps.gsc"_s));
    EXPECT_EQ(reader->progress(), 1);
    EXPECT_GT(reader->downloadTime(), 0);
    EXPECT_TRUE(PlinthAppReader::canHandleName(*plinth, u"shop"_s));
    EXPECT_FALSE(PlinthAppReader::canHandleName(*plinth, u"other"_s));
    publish("shop", 8, {{"a.js", "a8"}});
    packages().setVersion("3000");
    update();
    loaded = false;
    reader->load([&](const auto& error) { loaded = !error; });
    EXPECT_TRUE(loaded); // as before: at once, and nothing is fetched
    EXPECT_EQ(installedSeq("shop"), 7);

    auto app = *plinth->store().app(u"shop"_s);
    EXPECT_TRUE(plinth->updates().getIsDownloadSupported(app));
    // The refusal holds for this seq alone: with the next one the download is supported again.
    plinth->updates().downloadNotSupported(app);
    EXPECT_FALSE(plinth->updates().getIsDownloadSupported(app));
    ++app.seq;
    EXPECT_TRUE(plinth->updates().getIsDownloadSupported(app));

    service.server().Get("/dev/app/shop/app-prefix.gsc", [](const auto&, auto& response) {
        response.set_content(R"({"v":"9","i":0,"prefixes":{"//h.example/shop/":{"*":"shop"}}})", "");
    });
    service.server().Get("/dev/app/shop/config/app.json", [](const auto&, auto& response) {
        response.set_content(R"({"shop":{"v":"dev","s":1}})", "");
    });
    service.server().Get("/dev/app/shop/app-1.zip", [](const auto&, auto& response) {
        response.set_content(
            service::packages::zip(service::packages::package({{"a.js", "dev"}}, "//h.example/shop/")), "");
    });
    settings.zipPreviewPrefix += u"dev/"_s;
    // The reader refers to the instance that start() replaces, so it has to go first.
    reader.reset();
    start();
    std::mutex mutex;
    QStringList messages;
    EXPECT_TRUE(previewApp(*plinth, u"shop"_s, [&](const QString& message) {
        // Messages may come from another thread, so the list is guarded.
        const std::lock_guard lock(mutex);
        messages << message;
    }));
    settle();
    // The preview installs seq 1 although 7 was installed and 8 is published, so a lower seq
    // doesn't hold it back.
    EXPECT_EQ(messages.last(), u"预加载应用 shop 更新到 seq：1 version：dev");
    EXPECT_EQ(page("shop/a.js"), "dev");
}

TEST(QZVPriorityQueue, TheFirstComesOutFirst) {
    // With greater as the order, the largest number comes out first. Equal ones are all kept, so 5
    // comes twice, and an empty queue gives no value, which ends the loop below.
    QZVPriorityQueue<int> queue(std::ranges::greater{});
    for (const int number : {1, 5, 3, 5, 2, 4})
        queue.enqueue(number);
    queue.removeByPredicate([](int number) { return number == 4; });
    std::vector<int> order;
    while (const auto next = queue.dequeue())
        order.push_back(*next);
    EXPECT_THAT(order, ElementsAre(5, 5, 3, 2, 1));
}

TEST(PlinthCleanUp, KeepsWhatIsWorthItsRoom) {
    constexpr quint64 megabyte = 1024 * 1024;
    EXPECT_EQ(storageCapacity(0, 0, 100), 30);
    // Takes bytes and gives megabytes, with a part counted as a whole: just over 49 gives 50. With
    // nothing in use the result is 30.
    EXPECT_EQ(storageCapacity(49 * megabyte, 2, 100), 50);
    EXPECT_EQ(storageCapacity(100 * megabyte, 0, 100), 100);
    QList<PlinthAppConfig> apps;
    for (const auto& [name, flag] : std::initializer_list<std::pair<const char*, quint64>>{
             {"unused", 8}, {"used", 1}, {"important", 9}, {"first", 0x10}, {"ignored", 8}}) {
        apps.emplaceBack().name = QString::fromUtf8(name);
        apps.last().flag = flag;
    }
    // Relies on "ignored" being the last name in the list above.
    apps.last().status = PlinthAppConfig::Ignored;
    const auto visits = [](const QString& name) { return name == u"used"_s ? 5. : 0.; };
    // "used" has the lowest flag, 1, but its 5 visits put it before "unused" with 8. "ignored" has
    // the same flag as "unused" and is the one left out at 4; at 5 it is kept, so it is last in
    // line rather than barred. A limit of 1 still leaves two apps.
    EXPECT_EQ(appsToKeep(apps, 4, 0.1, visits), QStringList({"first", "important", "used", "unused"}));
    EXPECT_EQ(appsToKeep(apps, 1, 0.1, visits), QStringList({"first", "important"}));
    EXPECT_EQ(appsToKeep(apps, 5, 0.1, visits).size(), 5);
}
