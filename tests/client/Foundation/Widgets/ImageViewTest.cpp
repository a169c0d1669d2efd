/*
 * Checks how image views load pictures from a local service and from files: which size they ask
 * for, what they refuse, and what is kept in memory or on disk. The fixture's view writes down the
 * size of each picture it delivers, and a failed load counts as one of size (0, 0). A test
 * therefore sets an address, waits for that list to grow and compares it. Faults and routes in the
 * service make its answers slow, wrong or different the second time.
 */
#include "DevelopmentService.h"
#include "Widgets/Image/LQImageLoader.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Image/PictureCache.h"

#include <QBuffer>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

namespace {

// A view on screen and the pictures that its loads delivered.
class ImageViewTest : public testing::Test {
protected:
    void SetUp() override {
        view_.setImageDidLoadBlock([this](const QImage& image) { loaded_ << image.size(); });
        view_.resize(40, 40);
        view_.show();
    }
    // The address stops at "@", where the view adds the size and the ending.
    QString picture(const char* name) const {
        return QString::fromStdString(service_.baseUrl() + "/img/" + name + "@");
    }
    // Asks for the same address twice: the first answer is no picture and has to fail, the second
    // has to be the picture. If anything of the first had been kept, the second would fail as
    // well.
    void expectPictureOnceSignedIn(const char* path, std::atomic<bool>& signedIn) {
        for (const QSize shown : {QSize(0, 0), QSize(40, 40)}) {
            loaded_.clear();
            // Clearing the address first makes the second round a new load and not a repeat of
            // what is set.
            view_.setImageUrl({});
            view_.setImageUrl(QString::fromStdString(service_.baseUrl() + path));
            ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded_.isEmpty(); }));
            EXPECT_EQ(loaded_, QList<QSize>({shown}));
            signedIn = true;
        }
    }

    // Declared before the view, so the server is still there when the view is destroyed.
    service::DevelopmentService service_;
    LQImageView view_;
    QList<QSize> loaded_;
};

TEST_F(ImageViewTest, AsksForItsSizeInPixels) {
    view_.setImageUrl(picture("a"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded_.isEmpty(); }));
    // On a screen with scale 2, the view of 40 asks for 80w_80h.
    const int pixels = int(40 * LQImageUtils::screenScale());
    EXPECT_EQ(loaded_, QList<QSize>({QSize(pixels, pixels)}));
    EXPECT_EQ(service_.requests("/img/a").at(0).target,
              QString("/img/a@%1w_%1h_90q_1c_1e.jpg").arg(pixels).toStdString());
}

TEST_F(ImageViewTest, TakesFromOutsideOnlyWhatItCanUse) {
    const QTemporaryDir folder;
    const auto picture = [](QSize size, const char* format) {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        QImage(size, QImage::Format_Mono).save(&buffer, format);
        return bytes;
    };
    const auto png = [&](QSize size) { return picture(size, "PNG"); };
    // As a camera writes it that was held upright.
    const QByteArray turned =
        QByteArray::fromHex("ffe10022 457869660000 49492a0008000000 0100 120103000100000006000000 00000000");
    // A picture is scaled down until it just covers the view and is never enlarged: 3000 by 1500
    // becomes 80 by 40, and 40 by 30 stays. No side may exceed 1024, which cuts the long one. The
    // endless one is a valid picture with 33 MiB behind it and is refused for its length. For the
    // turned one, the extra bytes go in after the two that open a JPEG, and its sides change
    // places.
    const struct {
        QString name;
        QByteArray bytes;
        QSize shown;
    } cases[] = {
        {"small.png", png({40, 30}), {40, 30}},
        {"small.webp", picture({40, 30}, "WEBP"), {40, 30}},
        {"large.png", png({3000, 1500}), {80, 40}},
        {"long.png", png({3000, 1}), {1024, 1}},
        {"turned.jpg", picture({40, 30}, "JPEG").insert(2, turned), {30, 40}},
        {"endless.png", png({40, 30}) + QByteArray(33 * 1024 * 1024, ' '), {0, 0}},
        // A drawing may make Qt open any file.
        {"drawing.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>)", {0, 0}},
    };
    for (const auto& [name, bytes, shown] : cases) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
        file.close();
        loaded_.clear();
        view_.setImageUrl(QUrl::fromLocalFile(file.fileName()).toString());
        ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded_.isEmpty(); })) << name.toStdString();
        EXPECT_EQ(loaded_, QList<QSize>({shown})) << name.toStdString();
    }
}

TEST_F(ImageViewTest, ReadsAFileInTheSizeOfEachPlace) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("cover.png");
    ASSERT_TRUE(QImage(1500, 3000, QImage::Format_Mono).save(path));
    // The same file has to be read anew for each place, or the small first picture would serve the
    // larger ones. Covering 20 by 10 takes 20 by 40. Covering 999 by 999 would take 999 by 1998,
    // so the limit of 1024 makes it 512 by 1024.
    for (const auto& [place, shown] :
         {std::pair(QSize(20, 10), QSize(20, 40)), {{50, 50}, {50, 100}}, {{999, 999}, {512, 1024}}}) {
        loaded_.clear();
        view_.setImageSize(place);
        view_.setImageUrl(QUrl::fromLocalFile(path).toString());
        ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded_.isEmpty(); }));
        EXPECT_EQ(loaded_, QList<QSize>({shown}));
    }
}

TEST_F(ImageViewTest, KeepsFineLinesOnTransparentGround) {
    // Colours from a palette cannot be mixed as they are, so that format is tried as well.
    for (const auto format : {QImage::Format_ARGB32, QImage::Format_Indexed8}) {
        QImage lines(400, 400, QImage::Format_ARGB32);
        lines.fill(Qt::transparent);
        // One row in ten is red. Scaled from 400 to 40, each pixel mixes ten rows, so its alpha is
        // about 255 / 10 = 25. Its red has to stay full, because transparent rows must not darken
        // the colour. Picking single rows instead of mixing would lose the lines or make them
        // solid.
        for (int y = 5; y < lines.height(); y += 10)
            std::fill_n(reinterpret_cast<QRgb*>(lines.scanLine(y)), lines.width(), qRgb(255, 0, 0));
        QByteArray bytes;
        QBuffer buffer(&bytes);
        lines.convertToFormat(format).save(&buffer, "PNG");
        const QColor mixed = LQImageLoader::decoded(bytes, 40).pixelColor(20, 20);
        EXPECT_NEAR(mixed.alpha(), 25, 1) << format;
        EXPECT_GT(mixed.red(), 240) << format;
    }
}

TEST_F(ImageViewTest, OnlyTheLatestPictureArrives) {
    service_.setFault("/img/slow", {.delay = std::chrono::milliseconds(200)});
    view_.setImageSize({30, 30});
    view_.setImageUrl(picture("slow"));
    view_.setImageSize({20, 20});
    view_.setImageUrl(picture("fast"));
    // Without a second view, the test could end before the slow picture arrives and would prove
    // nothing.
    LQImageView other;
    int others = 0;
    other.setImageSize({30, 30});
    other.setImageDidLoadBlock([&](const QImage&) { ++others; });
    other.setImageUrl(picture("slow"));
    // The slow picture has come for the other view: it would have for the first one too.
    ASSERT_TRUE(QTest::qWaitFor([&] { return others > 0 && !loaded_.isEmpty(); }));
    const int pixels = int(20 * LQImageUtils::screenScale());
    // One entry of the second size shows that the first load was dropped, even though it had
    // started earlier.
    EXPECT_EQ(loaded_, QList<QSize>({QSize(pixels, pixels)}));
}

TEST_F(ImageViewTest, AFailureEmptiesTheViewAndSaysSo) {
    service_.setFault("/img/missing", {.status = 404});
    view_.setImage(LQImageUtils::imageWithColor(Qt::red, {40, 40}, 0));
    view_.setImageUrl(picture("missing"));
    EXPECT_FALSE(view_.image().isNull()) << "the old picture stays while loading";
    ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded_.isEmpty(); }));
    // The failure is told once, with a null picture, and only then does the old one go.
    EXPECT_EQ(loaded_, QList<QSize>({QSize(0, 0)}));
    EXPECT_TRUE(view_.image().isNull());

    const QImage placeholder = LQImageUtils::imageWithColor(Qt::blue, {40, 40}, 0);
    view_.setPlaceholderImage(placeholder);
    view_.setImageUrl(picture("missing-too"));
    service_.setFault("/img/missing-too", {.status = 404});
    ASSERT_TRUE(QTest::qWaitFor([&] { return loaded_.size() == 2; }));
    // With a placeholder set, a failure shows that and not an empty view.
    EXPECT_EQ(view_.image(), placeholder);
}

TEST_F(ImageViewTest, ASilentServerHasFailed) {
    service_.setFault("/img/silent", {.delay = std::chrono::seconds(2)});
    // The limit belongs to the shared loader and so to the other tests too; it is put back at the
    // end. The wait only expects and does not assert, so that a failure still gets there.
    auto& patience = LQImageLoader::sharedInstance().mostSilence;
    const auto before = std::exchange(patience, std::chrono::milliseconds(100));
    view_.setImageUrl(picture("silent"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !loaded_.isEmpty(); }));
    EXPECT_EQ(loaded_, QList<QSize>({QSize(0, 0)}));
    patience = before;
}

TEST_F(ImageViewTest, AKeptPictureNeedsNoNetwork) {
    const QTemporaryDir folder;
    const auto fetch = [&] {
        // Each call makes its own network manager and cache object, so only the folder can carry
        // the picture from one to the next.
        QNetworkAccessManager network; // as after a restart
        auto* const disk = new PictureCache(&network);
        disk->setCacheDirectory(folder.path());
        network.setCache(disk);
        QNetworkReply* const reply = network.get(QNetworkRequest(picture("kept") + "40w_40h_90q_1c_1e.jpg"));
        QSignalSpy(reply, &QNetworkReply::finished).wait();
        // The reply goes with its manager at the end of this function, so its bytes are read
        // before that.
        return reply->readAll();
    };
    const QByteArray first = fetch();
    ASSERT_FALSE(first.isEmpty());
    // From here the server would answer with an error, so equal bytes can only come from the disk.
    // The count of requests confirms it.
    service_.setFault("/img/kept", {.status = 503});
    EXPECT_EQ(fetch(), first);
    EXPECT_EQ(service_.requests("/img/kept").size(), 1U);
}

TEST_F(ImageViewTest, WhatIsNoPictureIsNotKeptInItsPlace) {
    std::atomic signedIn = false; // to a network that answers everything with its own page until then
    service_.server().Get("/cover/.*", [](const auto&, auto& response) { response.set_redirect("/store"); });
    // The redirect stays the same, but what it leads to changes. The page that was no picture must
    // not be taken from the cache in the second round.
    service_.server().Get("/store", [&](const auto&, auto& response) {
        if (signedIn)
            response.set_redirect("/img/a@40w_40h_90q_1c_1e.jpg");
        else
            response.set_content("<!doctype html><title>Welcome</title>", "text/html");
    });
    expectPictureOnceSignedIn("/cover/a@", signedIn);
}

TEST_F(ImageViewTest, NorIsTheWayToWhatIsNoPicture) {
    std::atomic signedIn = false;
    const auto leadTo = [&](const std::string& path, auto& response) {
        response.set_redirect(service_.baseUrl() + path);
        response.set_content("Moved", "text/html"); // only with a body does the disk cache keep it
    };
    service_.server().Get("/sleeve/.*", [&](const auto&, auto& response) { leadTo("/shelf", response); });
    // Here the way itself changes: before signing in it leads to the welcome page, afterwards to
    // the picture. A redirect kept from the first round would lead to the page again.
    service_.server().Get("/shelf", [&](const auto&, auto& response) {
        leadTo(signedIn ? "/img/a@40w_40h_90q_1c_1e.jpg" : "/welcome", response);
    });
    service_.server().Get("/welcome", [](const auto&, auto& response) {
        response.set_content("<!doctype html><title>Welcome</title>", "text/html");
    });
    expectPictureOnceSignedIn("/sleeve/a@", signedIn);
}

TEST_F(ImageViewTest, OnePictureForManyViewsIsFetchedOnceAndThenKnown) {
    LQImageView second;
    second.resize(40, 40);
    second.show();
    int seconds = 0;
    second.setImageDidLoadBlock([&](const QImage&) { ++seconds; });
    view_.setImageUrl(picture("shared"));
    // The second view asks while the first load is still under way and has to join it. Both are
    // told, but the server hears one request.
    second.setImageUrl(picture("shared"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded_.isEmpty() && seconds == 1; }));
    EXPECT_EQ(service_.requests("/img/shared").size(), 1u);

    view_.setImageUrl({});
    EXPECT_TRUE(view_.image().isNull());
    view_.setImageUrl(picture("shared"));
    // Nothing runs the event loop between setting the address and this check, so the picture has
    // to come from memory within the call.
    EXPECT_FALSE(view_.image().isNull()) << "shown at once";
}

} // namespace
