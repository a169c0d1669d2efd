/*
 * Follows an item from its record to the place it is shared to. The page builders and the QR code
 * are checked on their own, then the picker and one service are run against a local service that
 * also supplies short links. Opened pages are collected by the fixture's opener, while the
 * clipboard, the analytics sink and a notification show the remaining effects.
 */
#include "Sharing/LQSharingService.h"
#include "Sharing/QRCode.h"
#include "Sharing/SharePages.h"
#include "Statistics/ZKAnalytics.h"

#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "SystemOpener.h"
#include "Widgets/Button/LQButton.h"
#include "platform/NotificationCenter.h"

#include <QApplication>
#include <QClipboard>
#include <QTest>
#include <QUrlQuery>
#include <gmock/gmock.h>
#include <zbar.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// Image rows may be padded to a multiple of four bytes, but the scanner expects pixels without
// gaps, so each row is copied with its bare width. The result is empty unless exactly one symbol
// is found.
QString decoded(const QImage& picture) {
    const QImage grey = picture.convertToFormat(QImage::Format_Grayscale8);
    QByteArray pixels;
    for (int row = 0; row < grey.height(); ++row)
        pixels.append(reinterpret_cast<const char*>(grey.constScanLine(row)), grey.width());
    zbar::Image image(uint(grey.width()), uint(grey.height()), "Y800", pixels.constData(),
                      ulong(pixels.size()));
    zbar::ImageScanner scanner;
    return scanner.scan(image) == 1 ? QString::fromStdString(image.symbol_begin()->get_data()) : QString();
}

// The title has an & to test escaping, and the description contains an address of its own that
// differs from the item's link.
const LQSharingItem item{
    u"song"_s,     u"1"_s,  u"A&B"_s, u"C"_s, u"看 http://a/b 好"_s, u"http://pelora.example/1"_s,
    u"http://p"_s, u"app"_s};

QString value(const QUrl& url, const char* name) {
    return QUrlQuery(url).queryItemValue(QString::fromLatin1(name), QUrl::FullyDecoded);
}

// Finds buttons only while a modal window is open, and leaves out those without a title, so that
// just the sharing targets are counted.
QList<LQButton*> buttons() {
    QList<LQButton*> found;
    if (QWidget* const window = QApplication::activeModalWidget()) {
        for (LQButton* const button : window->findChildren<LQButton*>()) {
            if (!button->title().isEmpty())
                found << button;
        }
    }
    return found;
}

// Both the environment variable and the gateway point to the same local service, which lives for
// all tests; its faults and requests are therefore cleared before each one.
class SharingTest : public testing::Test {
protected:
    SharingTest() {
        qputenv("PELORA_SERVICE", service().baseUrl().c_str());
        VNSDKConfiguration::shareInstance().setGateway(QUrl(QString::fromStdString(service().baseUrl())));
        service().clearFaults();
        service().clearRequests();
    }

    static service::DevelopmentService& service() {
        static service::DevelopmentService service;
        return service;
    }

    // The name has to be that of a registered service, since the search result is dereferenced
    // directly.
    static const LQSharingService& target(const char* name) {
        return *std::ranges::find_if(LQSharingService::all(), [&](const LQSharingService& each) {
            return each.name == QLatin1String(name);
        });
    }

    SystemOpener browser;
};

} // namespace

// withLink puts the given link in place of an address in the text, up to the next space or the
// end. An empty link just removes it, leaving both spaces around it. Text without an address stays
// unchanged: the link is not appended.
TEST(SharePages, TakeTheItemAlong) {
    EXPECT_EQ(value(SharePages::messenger(item), "desc"), u"看  好"_s);
    EXPECT_EQ(value(SharePages::messenger(item), "title"), u"A&B"_s);
    EXPECT_EQ(value(SharePages::microblog(item), "title"), u"看 http://pelora.example/1 好"_s);
    EXPECT_EQ(SharePages::withLink(u"x http://to the"_s, {}), u"x  the"_s);
    EXPECT_EQ(SharePages::withLink(u"x http://end"_s, {}), u"x "_s);
    EXPECT_EQ(SharePages::withLink(u"x"_s, u"y"_s), u"x"_s);
}

TEST(SharePages, LongLinksLoseTheirFirstLabel) {
    const auto url = [](int length) {
        const QString link = u"http://www.pelora.example/"_s.leftJustified(length, u'x');
        return SharePages::item({{u"url"_s, link}}, {}, {}).url.size();
    };
    EXPECT_EQ(url(63), 63);
    EXPECT_EQ(url(64), 60);
}

TEST(QRCode, CanBeRead) {
    for (const QString& text :
         {item.url, u"https://例.example/?a=1&b=喵"_s, u"http://long/"_s + QString(250, u'x')})
        EXPECT_EQ(decoded(qrCode(text, 168, 1).scaled(500, 500)), text);
    EXPECT_TRUE(qrCode({}, 168, 1).isNull());
}

// The timer looks into the picker every 20 ms, because the test itself is not running its own
// lines while it waits. It stops before clicking, so the choice is made once, and notes the layout
// first because the click may close the window.
TEST_F(SharingTest, ThePickerLeadsToTheClipboard) {
    QList<QRect> places;
    QSize size;
    QTimer chooser;
    QObject::connect(&chooser, &QTimer::timeout, [&] {
        if (buttons().size() != 6)
            return;
        chooser.stop();
        for (LQButton* const button : buttons())
            places << button->geometry();
        size = buttons()[0]->parentWidget()->size();
        buttons()[5]->click();
    });
    chooser.start(20);
    struct Sink : ZKAnalyticsSink {
        QVariantMap event;
        void take(const QVariantMap& taken) override { event = taken; }
    };
    const auto counted = std::make_shared<Sink>();
    // The sink is shared by the whole process, so it is taken out again once the event has been
    // checked.
    ZKAnalytics::getInstance().setSink(counted);
    QVariantMap shared;
    platform::NotificationCenter::defaultCenter().addObserver(
        &browser, LQSharingServiceDidShareItemNotification,
        [&](const auto& note) { shared = note.userInfo; });
    LQSharingService::showPickerForItem(u"song"_s, u"1002"_s); // passed over: there is one picker
    LQSharingService::showPickerForItem(u"song"_s, u"1001"_s);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !shared.isEmpty(); }));
    // Columns are 130 apart (80 wide plus a gap of 50) and rows 161 (111 high plus 50). The last
    // column ends at 390, which with another 50 makes the width of 440.
    EXPECT_THAT(places,
                ElementsAre(QRect(50, 99, 80, 111), QRect(180, 99, 80, 111), QRect(310, 99, 80, 111),
                            QRect(50, 260, 80, 111), QRect(180, 260, 80, 111), QRect(310, 260, 80, 111)));
    EXPECT_EQ(size, QSize(440, 441));
    EXPECT_EQ(shared[u"id"_s], u"1001"_s);
    EXPECT_EQ(counted->event[u"properties"_s].toMap(), QVariantMap({{u"share_type"_s, u"song"_s},
                                                                    {u"share_id"_s, u"1001"_s},
                                                                    {u"share_to"_s, u"复制链接"_s}}));
    ZKAnalytics::getInstance().setSink(nullptr);
    EXPECT_EQ(QGuiApplication::clipboard()->text(),
              QString::fromStdString(service().baseUrl()) + u"/song/1001"_s);
}

// A link to another host is passed on as it is without asking for a short one, so only the item's
// own link leads to a request, and the first key is enough. If the service fails, the second key
// is tried; after that the full link goes to the clipboard and no page is opened.
TEST_F(SharingTest, AShortLinkIsAskedForWithBothKeys) {
    const LQSharingService& space = target("com.pelora.share.QQSpace.post");
    const auto keys = [] {
        QStringList asked;
        for (const auto& request : service().requests("/short_url"))
            asked << value(QUrl(QString::fromStdString(request.target)), "source");
        return asked;
    };
    LQSharingItem elsewhere = item;
    elsewhere.url = u"http://other.example/1"_s;
    space.shareItem(elsewhere);
    space.shareItem(item);
    ASSERT_TRUE(QTest::qWaitFor([&] { return browser.opened.size() == 2; }));
    EXPECT_EQ(value(QUrl(browser.opened[0]), "url"), elsewhere.url);
    EXPECT_TRUE(value(QUrl(browser.opened[1]), "url").contains(u"/s/"_s));
    EXPECT_THAT(keys(), ElementsAre(SharePages::microblogKeyA()));

    service().clearRequests();
    service().setFault("/short_url", {.status = 500});
    // Emptied so that the wait below cannot be satisfied by text from before.
    QGuiApplication::clipboard()->clear();
    space.shareItem(item);
    ASSERT_TRUE(QTest::qWaitFor([&] { return QGuiApplication::clipboard()->text() == item.url; }));
    EXPECT_THAT(keys(), ElementsAre(SharePages::microblogKeyA(), SharePages::microblogKeyB()));
    EXPECT_EQ(browser.opened.size(), 2);
}
