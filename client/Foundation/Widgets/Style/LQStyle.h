#pragma once

#include <QColor>
#include <QFont>
#include <QMarginsF>
#include <memory>
#include <optional>

// Posted at each change, after the new style has become the current one and
// before the views restyle themselves.
inline const QString LQStyleDidChangeNotification = QStringLiteral("LQStyleDidChangeNotification");

// F: light, FB: bold, FSB: semibold; the number is the size in pixels.
#define LQ_STYLE_FONTS(key)                                                                                  \
    key(F8) key(F10) key(F12) key(F14) key(F16) key(F18) key(F22) key(F24) key(FB16) key(FB18) key(FB24)     \
        key(FB30) key(FB36) key(FSB14) key(FSB16)

// CA accent, CB text from strong to faint, CW on the accent, CC panels, CL
// lines, CE errors, CO overlays, CLK links.
#define LQ_STYLE_COLORS(key)                                                                                 \
    key(CA0) key(CB0) key(CB1) key(CB2) key(CB3) key(CB4) key(CW0) key(CW1) key(CW2) key(CC1) key(CC2)       \
        key(CC3) key(CC4) key(CL1) key(CL2) key(CL3) key(CO1) key(CO2) key(CLK0) key(CLK1) key(CE0) key(CE1) \
            key(separatorColor) key(hoverColor)

// The fonts, colours and sizes that every view draws with: LQStyle::currentStyle()->CB0.
// Follows the desktop between light and dark; views read it again in
// viewDidChangeStyle(). Main thread only.
class LQStyle {
public:
    static std::shared_ptr<const LQStyle> currentStyle();
    static LQStyle lightStyle();
    static LQStyle darkStyle();

    // Makes a new current style from the desktop's appearance and restyles all views.
    static void appleInterfaceThemeChanged();

#define LQ_MEMBER(key) QFont key;
    LQ_STYLE_FONTS(LQ_MEMBER)
#undef LQ_MEMBER
#define LQ_MEMBER(key) QColor key;
    LQ_STYLE_COLORS(LQ_MEMBER)
#undef LQ_MEMBER

    // CB1 is a grey that a picture's colours swallow.
    QColor secondaryTextOnPicture() const;

    bool isNight = false;
    double sectionHeaderHeight = 36;
    double sectionFooterHeight = 6;
    double innerSectionHeaderHeight = 42;
    double textCellHeight = 36;
    double imageCellHeight = 46;
    // What the navigation bar and the play bar cover of a page.
    QMarginsF safeAreaInsets{0, 80, 0, 72};

    // By name ("F12", "CB0"); nothing, or an invalid colour, for an unknown one.
    std::optional<QFont> fontForKey(const QString& key) const;
    QColor colorForKey(const QString& key) const;

    static QFont fontWithSize(int pixels);
    static QFont boldFontWithSize(int pixels);
    static QFont semiboldFontWithSize(int pixels);

    // The style as hosted pages know it: custom properties by name, and the
    // script that sets them on a page's root element.
    QList<std::pair<QString, QString>> webStyle() const;
    QString webStyleJS() const;

private:
    LQStyle();
};

// A font and a colour by one name: "F12_CE0", or "F12" for the font alone.
struct LQTextStyle {
    std::optional<QFont> font;
    QColor foregroundColor;

    // Of the current style at this moment.
    static std::optional<LQTextStyle> styleNamed(const QString& name);

    // Gives a view what the name holds of the two.
    template <class View>
    static void apply(const QString& name, View& view, void (View::*setColor)(const QColor&)) {
        const auto style = styleNamed(name);
        if (style && style->font)
            view.setFont(*style->font);
        if (style && style->foregroundColor.isValid())
            (view.*setColor)(style->foregroundColor);
    }
};
