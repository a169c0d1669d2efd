/*
 * Checks that pictures in widgets stay sharp when the desktop's text size changes while the
 * program runs. One shared TextSize is set to a percentage, enlargeText() waits until LQImageUtils
 * reports the matching scale, and the tests then compare kept widgets with new ones or look at the
 * width of loaded covers. The scale belongs to the whole process, so both tests finish at 100
 * percent.
 */
#include "../../../support/TextSize.h"
#include "DevelopmentService.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Form/LQRadio.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Search/LQSearchField.h"
#include "Widgets/Window/LQWindowControlView.h"

#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Built by the first call and kept until the process ends; beforeApplication() calls it just for
// that effect.
test::TextSize& desktop() {
    static test::TextSize size;
    return size;
}

// The == needs a scale that binary floating point holds exactly, such as 1.25 or 1.5. A timeout
// ends only this helper, and the calling test goes on.
void enlargeText(int percent) {
    desktop().set(uint32_t(percent));
    ASSERT_TRUE(QTest::qWaitFor([&] { return LQImageUtils::screenScale() * 100 == percent; }));
}

template <class Widget, class... Arguments>
std::unique_ptr<QWidget> make(const Arguments&... arguments) {
    auto widget = std::make_unique<Widget>(arguments...);
    widget->resize(100, 24);
    return widget;
}

} // namespace

void beforeApplication() {
    desktop();
}

TEST(Sharpness, AnIconThatIsKeptLooksAsOneThatIsMadeNow) {
    // The mirrored copy no longer comes straight from imageNamed(), so forTodaysScreens() has to
    // hand it back unchanged at every scale.
    const QImage icon = LQImageUtils::imageNamed(u"common-arrow-down-16"_s), turned = icon.mirrored();
    const auto tinted = [](const QColor& color) {
        return LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(u"ic-trash"_s), color);
    };
    const auto alternate = [] {
        auto button = make<LQIconButton>(u"tray_play"_s);
        static_cast<LQIconButton&>(*button).setAlternateImage(LQImageUtils::imageNamed(u"tray_pause"_s));
        static_cast<LQIconButton&>(*button).setOn(true);
        return button;
    };
    // Factories instead of widgets, because each kind is built once at the start and again at
    // every scale for the comparison.
    const std::function<std::unique_ptr<QWidget>()> kinds[] = {
        [] { return make<LQToolbarButton>(u"ic-refresh"_s); },
        alternate,
        [] { return make<LQCheckBox>(); },
        [] { return make<LQSearchField>(); },
        [] { return make<LQWindowControlView>(); },
        [] { return make<LQImageView>(LQImageUtils::imageNamed(u"ic-refresh"_s)); },
        [&] { return make<LQImageView>(tinted(Qt::red)); },
        [&] {
            // A tint on top of a tint: the source of the outer one is itself a made image, not a
            // named one.
            return make<LQImageView>(LQImageUtils::imageWithTintColor(tinted(QColor(0, 0, 0, 99)), Qt::red));
        },
    };
    std::vector<std::unique_ptr<QWidget>> kept;
    for (const auto& kind : kinds)
        kept.push_back(kind());
    for (const int percent : {200, 125, 100}) {
        enlargeText(percent);
        for (size_t i = 0; i < kept.size(); ++i)
            EXPECT_EQ(kept[i]->grab().toImage(), kinds[i]()->grab().toImage()) << i << ' ' << percent;
        EXPECT_EQ(LQImageUtils::forTodaysScreens(turned), turned) << "no longer that icon";
    }
}

TEST(Sharpness, CoversThatAreSeenAreLoadedForASharperScreen) {
    service::DevelopmentService service;
    const auto address = [&](const char* name) {
        return QString::fromStdString(service.baseUrl() + "/img/" + name + "@");
    };
    LQImageView seen, hidden, late;
    for (LQImageView* const view : {&seen, &hidden, &late})
        view->setImageSize({40, 40});
    seen.resize(40, 40);
    seen.show();
    seen.setImageUrl(address("seen"));
    hidden.setImageUrl(address("hidden"));
    // Asks for a repaint at each poll, so that the wait doesn't depend on something else making
    // the view paint.
    const auto expectWidth = [&](int pixels) {
        EXPECT_TRUE(QTest::qWaitFor([&] {
            seen.update();
            return seen.image().width() == pixels;
        })) << pixels;
    };
    expectWidth(40);
    // The first load of the hidden view must be over before the scale changes; otherwise its
    // single request below would prove nothing.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !hidden.image().isNull(); }));
    enlargeText(200);
    expectWidth(80);
    enlargeText(100);
    expectWidth(40);
    // The widths 40, 80 and 40 take two requests, as the last one is answered from memory.
    EXPECT_EQ(service.requests("/img/seen").size(), 2U) << "the first was still in memory";
    EXPECT_EQ(service.requests("/img/hidden").size(), 1U);

    service.setFault("/img/seen", {.status = 503});
    enlargeText(150);
    // Paints at once, so that the load for 150 percent, which the server now refuses, begins
    // before the late view asks for the same address.
    seen.grab();
    bool hasFailed = false;
    late.setImageDidLoadBlock([&](const QImage& image) { hasFailed = image.isNull(); });
    late.setImageUrl(address("seen")); // shares the load, and hears of it last
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasFailed; }));
    EXPECT_EQ(seen.image().width(), 40) << "better than none";
    enlargeText(100);
}
