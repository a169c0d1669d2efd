#include "DevelopmentService.h"
#include "Widgets/Image/LQImageLoader.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"

#include <QSignalSpy>
#include <QTest>
#include <gmock/gmock.h>

namespace {

// A view on screen and the pictures that its loads delivered.
class ImageViewTest : public testing::Test {
protected:
    void SetUp() override {
        view.setImageDidLoadBlock([this](const QImage& image) { loaded << image.size(); });
        view.resize(40, 40);
        view.show();
    }
    QString picture(const char* name) const {
        return QString::fromStdString(service.baseUrl() + "/img/" + name + "@");
    }

    service::DevelopmentService service;
    LQImageView view;
    QList<QSize> loaded;
};

TEST_F(ImageViewTest, AsksForItsSizeInPixels) {
    view.setImageUrl(picture("a"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded.isEmpty(); }));
    const int pixels = int(40 * LQImageUtils::screenScale());
    EXPECT_EQ(loaded, QList<QSize>({QSize(pixels, pixels)}));
    EXPECT_EQ(service.requests("/img/a").at(0).target,
              QString("/img/a@%1w_%1h_90q_1c_1e.jpg").arg(pixels).toStdString());
}

TEST_F(ImageViewTest, OnlyTheLatestPictureArrives) {
    service.setFault("/img/slow", {.delay = std::chrono::milliseconds(200)});
    view.setImageSize({30, 30});
    view.setImageUrl(picture("slow"));
    view.setImageSize({20, 20});
    view.setImageUrl(picture("fast"));
    LQImageView other;
    int others = 0;
    other.setImageSize({30, 30});
    other.setImageDidLoadBlock([&](const QImage&) { ++others; });
    other.setImageUrl(picture("slow"));
    // The slow picture has come for the other view: it would have for the first one too.
    ASSERT_TRUE(QTest::qWaitFor([&] { return others > 0 && !loaded.isEmpty(); }));
    const int pixels = int(20 * LQImageUtils::screenScale());
    EXPECT_EQ(loaded, QList<QSize>({QSize(pixels, pixels)}));
}

TEST_F(ImageViewTest, AFailureEmptiesTheViewAndSaysSo) {
    service.setFault("/img/missing", {.status = 404});
    view.setImage(LQImageUtils::imageWithColor(Qt::red, {40, 40}, 0));
    view.setImageUrl(picture("missing"));
    EXPECT_FALSE(view.image().isNull()) << "the old picture stays while loading";
    ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded.isEmpty(); }));
    EXPECT_EQ(loaded, QList<QSize>({QSize(0, 0)}));
    EXPECT_TRUE(view.image().isNull());
}

TEST_F(ImageViewTest, ASilentServerHasFailed) {
    service.setFault("/img/silent", {.delay = std::chrono::seconds(2)});
    auto& patience = LQImageLoader::sharedInstance().mostSilence;
    const auto before = std::exchange(patience, std::chrono::milliseconds(100));
    view.setImageUrl(picture("silent"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !loaded.isEmpty(); }, 1500));
    EXPECT_EQ(loaded, QList<QSize>({QSize(0, 0)}));
    patience = before;
}

TEST_F(ImageViewTest, OnePictureForManyViewsIsFetchedOnceAndThenKnown) {
    LQImageView second;
    second.resize(40, 40);
    second.show();
    int seconds = 0;
    second.setImageDidLoadBlock([&](const QImage&) { ++seconds; });
    view.setImageUrl(picture("shared"));
    second.setImageUrl(picture("shared"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !loaded.isEmpty() && seconds == 1; }));
    EXPECT_EQ(service.requests("/img/shared").size(), 1u);

    view.setImageUrl({});
    EXPECT_TRUE(view.image().isNull());
    view.setImageUrl(picture("shared"));
    EXPECT_FALSE(view.image().isNull()) << "shown at once";
}

} // namespace
