/*
 * Runs a development service inside the test process and talks to it over HTTP. The fixture gives
 * each of its tests a fresh service and client, so faults and logged requests don't carry over.
 * Faults are set by a direct call or by posting to the /control addresses, and must be in place
 * before the request they are meant for. The last test uses no network: it saves users to a file
 * and loads them into a second object.
 */
#include "DevelopmentService.h"
#include "Catalogue.h"
#include "Users.h"

#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using service::DevelopmentService;

namespace {

class Service : public testing::Test {
protected:
    // Has to stay above the client: members are constructed in this order, and the client asks the
    // service for its address.
    DevelopmentService service;
    httplib::Client client{service.baseUrl()};
};

} // namespace

TEST_F(Service, ServesEverySongOfItsCatalogueInRanges) {
    for (const auto& song : service::songs()) {
        const auto head = client.Head("/audio/" + std::to_string(song.id) + ".mp3");
        // 192 kbit/s are 24000 bytes a second, so a song of 200 seconds has to report about
        // 4800000 bytes, give or take 24000.
        ASSERT_TRUE(head);
        // 192 kbit/s
        EXPECT_NEAR(std::stod(head->get_header_value("Content-Length")) / 24000, song.seconds, 1) << song.id;
    }
    const auto whole = client.Get("/audio/1001.mp3");
    const auto part = client.Get("/audio/1001.mp3", {{"Range", "bytes=1000-1999"}});
    EXPECT_EQ(part->status, 206);
    // Both ends of a byte range are included: 1000-1999 is 1000 bytes.
    EXPECT_EQ(part->body, whole->body.substr(1000, 1000));
    // If-Range asks for the part only while the tag still fits. With another tag the answer is the
    // whole file and 200, or a client would join pieces of two different files.
    const auto changed =
        client.Get("/audio/1001.mp3", {{"Range", "bytes=1000-1999"}, {"If-Range", "\"old\""}});
    EXPECT_EQ(changed->status, 200);
    EXPECT_EQ(changed->body.size(), whole->body.size());
}

TEST_F(Service, DrawsPicturesInTheSizeAskedFor) {
    const auto picture = client.Get("/img/a@80w_60h_90q_1c_1e.jpg");
    ASSERT_TRUE(picture);
    EXPECT_EQ(QImage::fromData(QByteArray::fromStdString(picture->body)).size(), QSize(80, 60));
    EXPECT_EQ(client.Get("/img/missing.jpg")->status, 404);
}

TEST_F(Service, KeepsOtherFilesToItself) {
    EXPECT_EQ(client.Get("/app/PeloraDesktop/H5App/index/index.html")->status, 200);
    // %2f is an encoded slash, so these paths climb out of their folder only once they are
    // decoded.
    EXPECT_EQ(client.Get("/app/..%2f..%2fREADME.md")->status, 404);
    EXPECT_EQ(client.Get("/audio/..%2fpelora-service")->status, 404);
}

TEST_F(Service, FailsWhenAskedTo) {
    // The path of a fault is the beginning of an address: this one also applies to
    // /audio/1001.mp3.
    service.setFault("/audio/1001", {.status = 503});
    EXPECT_EQ(client.Get("/audio/1001.mp3")->status, 503);
    service.setFault("/audio/1001", {.cutAfter = 5000});
    size_t received = 0;
    // The request itself fails because the body ends early, but the receiver has already seen the
    // bytes before the cut.
    EXPECT_FALSE(client.Get("/audio/1001.mp3", [&](const char*, size_t size) {
        received += size;
        return true;
    }));
    EXPECT_EQ(received, 5000);
    // The log counts requests that failed too: the 503 and the cut one.
    EXPECT_EQ(service.requests("/audio/1001").size(), 2);
}

TEST_F(Service, FailsAsOftenAsTheRunningProgramIsTold) {
    EXPECT_EQ(client.Post("/control/fault?path=/audio/&status=403&times=2")->status, 200);
    // Two requests use up times=2, the third is served again.
    for (const int status : {403, 403, 200})
        EXPECT_EQ(client.Get("/audio/1001.mp3")->status, status);
    client.Post("/control/fault?path=/audio/1001&rate=100000");
    client.Post("/control/fault?path=/&status=500"); // the longer path counts
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(client.Get("/audio/1001.mp3", {{"Range", "bytes=0-19999"}})->body.size(), 20000);
    // 20000 bytes at 100000 a second take 200 ms; the limit of 150 leaves room for timing.
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(150));
    // Without this the fault on "/" would answer the picture with 500.
    client.Post("/control/clear");
    EXPECT_EQ(client.Get("/img/a.jpg")->status, 200);
}

TEST_F(Service, KeepsItsPortToItself) {
    EXPECT_THROW(service::DevelopmentService(service.port()), std::runtime_error);
}

TEST(Users, AreThereAfterARestart) {
    const QTemporaryDir folder;
    // The folder "new" doesn't exist yet, so saving has to create it.
    const QString file = folder.filePath("new/users.json");
    service::Users before;
    service::User& user = before.add({.account = "13800138111", .password = "digest"});
    // The list takes its number from the counter, which moves on. The counter is compared at the
    // end, because a new list after a restart must not get a number already in use.
    user.lists[before.nextList++] = {"evening", {}, {1023, 1024}};
    user.setFavorite(1009, false);
    user.heardSongs = {1021};
    const QString token = before.signIn(user), old = before.signIn(user);
    before.signOut(old);
    ASSERT_TRUE(before.save(file));

    service::Users after;
    // A first start has no file: loading has to get over that and leave the object fit for the
    // next load.
    after.load(folder.filePath("missing"));
    after.load(file);
    EXPECT_EQ(after.byToken(old), nullptr);
    const service::User* const same = after.byToken(token);
    ASSERT_TRUE(same);
    EXPECT_EQ(same->password, "digest");
    EXPECT_EQ(same->lists.rbegin()->second.name, "evening");
    EXPECT_EQ(same->lists.rbegin()->second.songs, (std::vector{1023, 1024}));
    EXPECT_EQ(same->favoriteSongs, user.favoriteSongs);
    EXPECT_EQ(same->favoriteChanges.size(), user.favoriteChanges.size());
    EXPECT_FALSE(same->favoriteChanges.back().added);
    EXPECT_EQ(same->heardSongs, user.heardSongs);
    EXPECT_EQ(after.nextList, before.nextList);
}
