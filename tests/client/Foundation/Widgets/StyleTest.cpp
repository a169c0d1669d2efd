/*
 * Checks the light and dark styles with what is derived from them, the way views hear of a new
 * style or window, and the image helpers for tint and blur. Tests change the mode through
 * switchToDark() and look at the result at once, without running the event loop. Style,
 * notification center and recorded appearances are shared by the whole process, so SetUp() brings
 * back the light mode before each test. Base and Derived stand for styled views and count what
 * they are told.
 */
#include "Widgets/Base/LQView.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQAppearance.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Style/ToolTipStyle.h"
#include "platform/NotificationCenter.h"
#include "platform/SystemAppearance.h"

#include <QGlyphRun>
#include <QRawFont>
#include <QTextLayout>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

void switchToDark(bool dark) {
    platform::SystemAppearance::instance().setOverride(dark);
}

class StyleTest : public testing::Test {
protected:
    // A test may end in dark mode, so the light one is set here before the next. The style is
    // asked for first, so that it has been used once when the appearance is set.
    void SetUp() override {
        LQStyle::currentStyle();
        switchToDark(false);
    }
};

TEST_F(StyleTest, PagesGetTheStyleOfTheMoment) {
    // Gives an empty string for a name that isn't there, so a missing variable fails its
    // comparison with the name printed.
    const auto value = [](const LQStyle& style, const char* name) {
        for (const auto& [key, value] : style.webStyle())
            if (key == u"--lq-"_s + name)
                return value;
        return QString();
    };
    // The vertical padding is the sum of both insets: 80 + 72 = 152.
    const std::pair<const char*, QString> dark[] = {
        {"cb0", "rgba(231,231,231,1.00)"},
        {"cb2", "rgba(127,127,127,1.00)"},
        {"cb4", "rgba(26,26,26,1.00)"},
        {"cc1", "rgba(38,38,38,1.00)"},
        {"cw1", "rgba(140,140,140,1.00)"},
        {"cw2", "rgba(255,255,255,0.90)"},
        {"cl1", "rgba(255,255,255,0.15)"},
        {"co1", "rgba(0,0,0,0.30)"},
        {"clk1", "rgba(21,126,251,1.00)"},
        {"ca0", "rgba(255,65,15,1.00)"},
        {"inset-top", "80px"},
        {"inset-bottom", "72px"},
        {"padding-ver", "152px"},
        {"dark", "1"},
    };
    for (const auto& [name, expected] : dark)
        EXPECT_EQ(value(LQStyle::darkStyle(), name), expected) << name;
    const std::pair<const char*, QString> light[] = {{"cb0", "rgba(74,74,74,1.00)"},
                                                     {"clk0", "rgba(51,63,72,1.00)"},
                                                     {"clk1", "rgba(22,90,166,1.00)"},
                                                     {"dark", "0"}};
    for (const auto& [name, expected] : light)
        EXPECT_EQ(value(LQStyle::lightStyle(), name), expected) << name;
    // Counts every variable in the script, including those the table above leaves out; adding or
    // removing one changes this number.
    EXPECT_EQ(LQStyle::darkStyle().webStyleJS().count("document.documentElement.style.setProperty("), 24);
}

TEST_F(StyleTest, LettersThatTheFirstFamilyLacksComeFromTheSecond) {
    const QFont font = LQStyle::fontWithSize(14);
    // Laying out the line makes Qt choose a font for each letter. A glyph run has a single font,
    // so a word that needs two families comes back in several runs, and their names show which
    // ones were really used.
    QTextLayout layout("Erdő", font);
    layout.beginLayout();
    layout.createLine();
    layout.endLayout();
    QStringList families;
    for (const QGlyphRun& run : layout.glyphRuns())
        families << run.rawFont().familyName();
    EXPECT_TRUE(families.contains("Noto Sans CJK SC"));
    // Which of the two supplies the letter depends on the fonts of the machine.
    EXPECT_TRUE(families.contains("Noto Sans") || families.contains("FreeSans"))
        << families.join(", ").toStdString();
}

TEST_F(StyleTest, FollowsTheDesktopAndTellsBeforeViewsRestyle) {
    QObject observer;
    QList<bool> heard;
    // Reads the current style inside the notification, which proves that the new style is already
    // in place when observers are told.
    platform::NotificationCenter::defaultCenter().addObserver(
        &observer, LQStyleDidChangeNotification,
        [&](const auto&) { heard << LQStyle::currentStyle()->isNight; });
    // A switch makes another style current and leaves this one as it was, so whoever holds it goes
    // on seeing the light values.
    const auto kept = LQStyle::currentStyle();
    switchToDark(true);
    EXPECT_EQ(LQStyle::currentStyle()->CC1, QColor(38, 38, 38));
    EXPECT_FALSE(kept->isNight);
    switchToDark(false);
    EXPECT_EQ(heard, QList<bool>({true, false}));
}

TEST_F(StyleTest, TextStylesByName) {
    // The name joins a font size and a colour with an underscore: 12 pixels and CE0.
    const auto style = LQTextStyle::styleNamed("F12_CE0");
    ASSERT_TRUE(style && style->font);
    EXPECT_EQ(style->font->pixelSize(), 12);
    EXPECT_EQ(style->foregroundColor, QColor(0xE50144));
    // Without a colour part the style has an invalid colour, and with an unknown size it has no
    // font, but it still exists. A third part or an empty name gives no style at all.
    EXPECT_FALSE(LQTextStyle::styleNamed("F14")->foregroundColor.isValid());
    EXPECT_FALSE(LQTextStyle::styleNamed("F7_CB0")->font);
    EXPECT_FALSE(LQTextStyle::styleNamed("F12_CB0_CB1"));
    EXPECT_FALSE(LQTextStyle::styleNamed({}));
}

class Base : public QWidget, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(QColor color MEMBER color WRITE setColor)
public:
    using QWidget::QWidget;
    // As the property's WRITE function this also runs when the property is set by name. A recorded
    // value must still not count as the view's own, or the yellow in the test below could not
    // replace the red.
    void setColor(const QColor& value) {
        markCustomized("color");
        color = value;
    }
    void viewDidChangeStyle() override { ++restyled; }
    void viewDidMoveToWindow() override { ++entered; }
    QColor color;
    int restyled = 0;
    int entered = 0;
};

// Q_OBJECT gives this class a meta-object of its own, which tells it apart from Base though it
// adds nothing else.
class Derived : public Base {
    Q_OBJECT
public:
    using Base::Base;
};

TEST_F(StyleTest, RecordedPropertiesReachEachViewButNotItsOwnValues) {
    // A second record of the same property replaces the first, so one entry is left and red wins
    // over blue.
    LQAppearance::of<Base>().record("color", QColor(Qt::blue));
    LQAppearance::of<Base>().record("color", QColor(Qt::red));
    LQAppearance::of<Derived>().record("color", QColor(Qt::green));
    EXPECT_EQ(LQAppearance::of<Base>().recorded().size(), 1);

    QWidget window;
    Base base(&window), own(&window);
    Derived derived(&window);
    // Set before the window is shown, so the view already has its own value when recorded ones are
    // handed out.
    own.setColor(Qt::black);
    EXPECT_FALSE(base.color.isValid());
    window.show();
    EXPECT_EQ(base.color, QColor(Qt::red));
    EXPECT_EQ(derived.color, QColor(Qt::green));

    switchToDark(true);
    // Recorded between two switches, so that the change back to light comes after it and the views
    // are brought up to date.
    LQAppearance::of<Base>().record("color", QColor(Qt::yellow));
    switchToDark(false);
    EXPECT_EQ(base.color, QColor(Qt::yellow));
    EXPECT_EQ(derived.color, QColor(Qt::green));
    EXPECT_EQ(own.color, QColor(Qt::black));
    // Once for entering the window and once for each of the two switches.
    EXPECT_EQ(base.restyled, 3);
    EXPECT_EQ(base.entered, 1);
}

TEST_F(StyleTest, AViewIsToldOnceForEachWindowItEnters) {
    QWidget first, second;
    first.show();
    second.show();

    auto* const panel = new QWidget;
    auto* const view = new Base(panel);
    auto* const hidden = new Base(panel);
    hidden->hide();
    // Both calls can prepare a view before it is shown; neither may be mistaken for entering a
    // window.
    panel->sizeHint();
    view->ensurePolished();
    EXPECT_EQ(view->entered, 0) << "a panel without a window is in none";

    panel->setParent(&first);
    // setParent() hides a widget, so the panel has to be shown again. Its hidden child is told of
    // the window all the same.
    panel->show();
    EXPECT_EQ(view->entered, 1);
    EXPECT_EQ(hidden->entered, 1);
    panel->hide();
    panel->show();
    EXPECT_EQ(view->entered, 1);

    // Moving to another window counts at once, without a show().
    panel->setParent(&second);
    EXPECT_EQ(view->entered, 2);
    // The panel has no owner from here until it gets its parent back below, after which the window
    // deletes it.
    panel->setParent(nullptr);
    const int restyled = view->restyled;
    switchToDark(true);
    EXPECT_EQ(view->restyled, restyled) << "out of every window";
    panel->setParent(&second);
    // Returning to a window it has been in before is a new entry.
    EXPECT_EQ(view->entered, 3);
}

TEST_F(StyleTest, AToolTipShowsANameAsItIs) {
    // Names that Qt could take for markup or for an entity. The text for the tool tip may differ
    // from them only by zero-width spaces, so taking these out must give back the exact name.
    for (const QString& name : {u"R&B"_s, u"a < b"_s, u"<b>x</b>"_s, u"<?xml x"_s, u"x &lt; y"_s}) {
        const QString shown = ToolTipStyle::plainText(name);
        EXPECT_FALSE(Qt::mightBeRichText(shown)) << name.toStdString();
        EXPECT_EQ(QString(shown).remove(u'\u200B'), name);
    }
}

TEST_F(StyleTest, TintReplacesColourAndKeepsShape) {
    QImage image(2, 1, QImage::Format_ARGB32_Premultiplied);
    image.setPixel(0, 0, qRgba(0, 0, 0, 255));
    image.setPixel(1, 0, 0);
    const QImage tinted = LQImageUtils::imageWithTintColor(image, Qt::red);
    EXPECT_EQ(tinted.pixelColor(0, 0), QColor(Qt::red));
    EXPECT_EQ(tinted.pixelColor(1, 0).alpha(), 0);
    // Equal cache keys mean the same image data: the second call returns the first result instead
    // of tinting again. An invalid colour gives back the source itself.
    EXPECT_EQ(LQImageUtils::imageWithTintColor(image, Qt::red).cacheKey(), tinted.cacheKey());
    EXPECT_EQ(LQImageUtils::imageWithTintColor(image, QColor()).cacheKey(), image.cacheKey());
}

TEST_F(StyleTest, BlurSpreadsAPointEvenlyAndKeepsPlainAreas) {
    QImage image(9, 9, QImage::Format_RGBA8888_Premultiplied);
    image.fill(QColor(90, 90, 90));
    // Looks at a corner, where part of the blur's reach lies outside the image; the edge must not
    // grow darker for it.
    EXPECT_EQ(LQImageUtils::stackBlur(image, 3).pixelColor(0, 0), QColor(90, 90, 90));
    image.fill(Qt::black);
    image.setPixelColor(4, 4, Qt::white);
    // With radius 1 the centre keeps 2/4 of its light in each direction: 255 / 4 is 63.75, which
    // is cut to 63. Pixels two steps away get nothing.
    const QImage blurred = LQImageUtils::stackBlur(image, 1);
    // Weights 1, 2, 1 of 4 in each direction.
    EXPECT_EQ(blurred.pixelColor(4, 4).red(), 63);
    EXPECT_EQ(blurred.pixelColor(3, 4).red(), blurred.pixelColor(4, 5).red());
    EXPECT_EQ(blurred.pixelColor(6, 4).red(), 0);
}

TEST_F(StyleTest, LabelsShowTheirHighlightAndReturn) {
    LQLabel label("text");
    label.setTextColor(Qt::red);
    label.setHighlightedTextColor(Qt::white);
    label.resize(label.sizeHint());
    const auto mostlyRed = [&] {
        QImage shown(label.size(), QImage::Format_ARGB32_Premultiplied);
        shown.fill(Qt::transparent);
        // Empty flags leave out the window background, which would otherwise fill the image and be
        // counted with the letters.
        label.render(&shown, {}, {}, QWidget::RenderFlags());
        int red = 0, white = 0;
        // Counts only pixels that are more than half opaque, leaving out faint edges. Green
        // separates the two colours: it is 255 in white and 0 in red.
        for (int y = 0; y < shown.height(); ++y)
            for (int x = 0; x < shown.width(); ++x)
                if (const QColor c = shown.pixelColor(x, y); c.alpha() > 128)
                    (c.green() > 128 ? white : red)++;
        return red > white;
    };
    EXPECT_TRUE(mostlyRed());
    label.setHighlighted(true);
    EXPECT_FALSE(mostlyRed());
    label.setHighlighted(false);
    EXPECT_TRUE(mostlyRed());

    const QSize natural = label.sizeHint();
    // The first and third insets widen the label by 8 + 8, the second and fourth add 4 + 4 to its
    // height.
    label.setContentEdgeInsets({8, 4, 8, 4});
    EXPECT_EQ(label.sizeHint(), natural + QSize(16, 8));
}

} // namespace

#include "StyleTest.moc"
