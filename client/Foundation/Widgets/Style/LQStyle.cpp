/*
 * Builds the light and dark sets of fonts and colours and keeps one of them as the current style.
 * The first request for a style creates it from the desktop's appearance; a change of appearance
 * replaces the whole object, posts the notification and restyles the views. Lookup by name serves
 * text styles and the custom properties handed to web pages.
 */
#include "LQStyle.h"

#include "LQAppearance.h"
#include "platform/NotificationCenter.h"
#include "platform/SystemAppearance.h"

#include <QFontDatabase>
#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

// Replaced as a whole, never altered: whoever still holds the earlier pointer keeps a complete
// earlier style.
std::shared_ptr<const LQStyle>& current() {
    static std::shared_ptr<const LQStyle> style;
    return style;
}

QColor grey(int value, double alpha = 1) {
    QColor color(value, value, value);
    color.setAlphaF(float(alpha));
    return color;
}

QFont systemFont(int pixels, QFont::Weight weight) {
    // One family for Latin and Chinese text, so that mixed lines share a
    // baseline and a weight; it is also the only one with every weight used here.
    // It lacks some European letters ("ő"): left to the desktop, those come wider
    // and heavier than their neighbours.
    static const QStringList families{u"Noto Sans CJK SC"_s, u"Noto Sans"_s, u"FreeSans"_s,
                                      QFontDatabase::systemFont(QFontDatabase::GeneralFont).family()};
    QFont font(families);
    // Pixels, not points, so the size doesn't vary with the desktop's font resolution.
    font.setPixelSize(pixels);
    font.setWeight(weight);
    return font;
}

} // namespace

// Sets the fonts alone, the same for light and dark. The colours are invalid until lightStyle()
// fills them in.
LQStyle::LQStyle()
    : F8(fontWithSize(8)), F10(fontWithSize(10)), F12(fontWithSize(12)), F14(fontWithSize(14)),
      F16(fontWithSize(16)), F18(fontWithSize(18)), F22(fontWithSize(22)), F24(fontWithSize(24)),
      FB16(boldFontWithSize(16)), FB18(boldFontWithSize(18)), FB24(boldFontWithSize(24)),
      FB30(boldFontWithSize(30)), FB36(boldFontWithSize(36)), FSB14(semiboldFontWithSize(14)),
      FSB16(semiboldFontWithSize(16)) {}

LQStyle LQStyle::lightStyle() {
    LQStyle s;
    s.CA0 = QColor(0xFF410F);
    s.CB0 = grey(74);
    s.CB1 = grey(153);
    s.CB2 = grey(204);
    s.CB3 = grey(230);
    s.CB4 = grey(242);
    s.CW0 = s.CW2 = s.CC1 = s.CC2 = grey(255);
    s.CW1 = s.CC4 = grey(247);
    s.CC3 = grey(242);
    s.CL1 = s.CL2 = s.CO2 = grey(230);
    // Copies the grey of this moment, so CB2 must be set before it; a later change to CB2 doesn't
    // carry over.
    s.CL3 = s.CB2;
    s.CO1 = grey(237);
    s.CLK0 = QColor(0x333F48);
    s.CLK1 = QColor(0x165AA6);
    s.CE0 = s.CE1 = QColor(0xE50144);
    // Changes CE1 alone; CE0 keeps the same red, opaque.
    s.CE1.setAlphaF(0.05f);
    s.separatorColor = grey(204);
    s.hoverColor = grey(0, 0.05);
    return s;
}

LQStyle LQStyle::darkStyle() {
    // What isn't set again below stays as in the light style: CA0, CE0, CE1, separatorColor and
    // hoverColor. A colour added to lightStyle() is likewise inherited until it gets a dark value
    // here.
    LQStyle s = lightStyle();
    s.isNight = true;
    s.CB0 = s.CLK0 = grey(231);
    s.CB1 = grey(153);
    s.CB2 = grey(127);
    s.CB3 = grey(102);
    s.CB4 = grey(26);
    s.CW0 = grey(255);
    s.CW1 = grey(140);
    s.CW2 = grey(255, 0.9);
    s.CC1 = grey(38);
    s.CC2 = s.CC4 = grey(51);
    s.CC3 = s.CL2 = s.CL3 = grey(77);
    s.CL1 = grey(255, 0.15);
    s.CO1 = grey(0, 0.3);
    s.CO2 = grey(0, 0.4);
    s.CLK1 = QColor(0x157EFB);
    return s;
}

QColor LQStyle::secondaryTextOnPicture() const {
    QColor color = CB0;
    color.setAlphaF(0.75f);
    return color;
}

std::shared_ptr<const LQStyle> LQStyle::currentStyle() {
    // With no style yet, connects to the desktop's signal and builds the first one, so even this
    // getter may post the notification and restyle views.
    if (!current()) {
        auto& appearance = platform::SystemAppearance::instance();
        QObject::connect(&appearance, &platform::SystemAppearance::changed, &appearance,
                         &LQStyle::appleInterfaceThemeChanged);
        appleInterfaceThemeChanged();
    }
    return current();
}

void LQStyle::appleInterfaceThemeChanged() {
    // Must come before the two calls below. Views ask for currentStyle() while they restyle; with
    // the slot still empty that would lead back here without end.
    current() = std::make_shared<const LQStyle>(
        platform::SystemAppearance::instance().isDark() ? darkStyle() : lightStyle());
    platform::NotificationCenter::defaultCenter().post(LQStyleDidChangeNotification);
    LQAppearance::restyleAllViews();
}

std::optional<QFont> LQStyle::fontForKey(const QString& key) const {
// Expands to one comparison for each name in the list, so a font or colour added to the list in
// the header can be looked up at once. It stays defined for colorForKey().
#define LQ_FIND(name)                                                                                        \
    if (key == QLatin1String(#name))                                                                         \
        return name;
    LQ_STYLE_FONTS(LQ_FIND)
    return {};
}

QColor LQStyle::colorForKey(const QString& key) const {
    LQ_STYLE_COLORS(LQ_FIND)
#undef LQ_FIND
    return {};
}

QFont LQStyle::fontWithSize(int pixels) {
    return systemFont(pixels, QFont::Light);
}

QFont LQStyle::boldFontWithSize(int pixels) {
    return systemFont(pixels, QFont::Bold);
}

QFont LQStyle::semiboldFontWithSize(int pixels) {
    return systemFont(pixels, QFont::DemiBold);
}

QList<std::pair<QString, QString>> LQStyle::webStyle() const {
    QList<std::pair<QString, QString>> result;
    // A list of its own: a colour added to LQ_STYLE_COLORS reaches pages only if it is named here
    // too. CE0, CE1, separatorColor and hoverColor are not passed on.
    for (const char* key : {"CA0", "CB0", "CB1", "CB2", "CB3", "CB4", "CW0", "CW1", "CW2",  "CC1",
                            "CC2", "CC3", "CC4", "CL1", "CL2", "CL3", "CO1", "CO2", "CLK0", "CLK1"}) {
        const QColor color = colorForKey(QLatin1String(key));
        // CL1 of the dark style becomes "--lq-cl1" with "rgba(255,255,255,0.15)". asprintf()
        // writes a decimal point in every locale, as CSS needs.
        result.emplaceBack(u"--lq-"_s + QString::fromLatin1(key).toLower(),
                           QString::asprintf("rgba(%i,%i,%i,%.2f)", color.red(), color.green(), color.blue(),
                                             double(color.alphaF())));
    }
    // Rounds to whole pixels. The default insets give 80px, 72px and, for both together, 152px.
    const auto points = [](double value) { return QString::asprintf("%.fpx", value); };
    result.emplaceBack(u"--lq-inset-top"_s, points(safeAreaInsets.top()));
    result.emplaceBack(u"--lq-inset-bottom"_s, points(safeAreaInsets.bottom()));
    result.emplaceBack(u"--lq-padding-ver"_s, points(safeAreaInsets.top() + safeAreaInsets.bottom()));
    result.emplaceBack(u"--lq-dark"_s, QString::number(int(isNight)));
    return result;
}

QString LQStyle::webStyleJS() const {
    QString script;
    // Names and values land between single quotes unescaped, so webStyle() must not return any
    // that contain one.
    for (const auto& [name, value] : webStyle())
        script += u"document.documentElement.style.setProperty('%1', '%2');"_s.arg(name, value);
    return script;
}

std::optional<LQTextStyle> LQTextStyle::styleNamed(const QString& name) {
    // "F12_CE0" gives a font and a colour, "F12" a font and an invalid colour. The font comes
    // first: "CB0" alone is looked up as a font and yields neither. A null name or more than two
    // parts gives no style at all.
    const QStringList keys = name.split(u'_');
    if (name.isNull() || keys.size() > 2)
        return {};
    const auto style = LQStyle::currentStyle();
    return LQTextStyle{style->fontForKey(keys[0]), keys.size() == 2 ? style->colorForKey(keys[1]) : QColor()};
}
