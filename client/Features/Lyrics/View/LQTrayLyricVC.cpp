/*
 * Wraps the one-line lyric view in a strip of 300 by 22, fixes its looks in the constructor and
 * afterwards changes only the text colour, when the system's appearance turns dark or light.
 */
#include "LQTrayLyricVC.h"

#include "LQSingleLineLyricVC.h"
#include "LyricFont.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/SystemAppearance.h"

#include <QMouseEvent>
#include <QStackedLayout>

using namespace Qt::StringLiterals;

LQTrayLyricVC::LQTrayLyricVC(QWidget* parent) : LQView(parent) {
    auto* const lyric = new LQSingleLineLyricVC(this);
    (new QStackedLayout(this))->addWidget(lyric);
    LQLyricItemView* const item = lyric->lyricItemView();
    // LQSingleLineLyricVC turns the translation on in its constructor, so this has to come after
    // it.
    item->setOpenedTranslate(false);
    item->setTextAlignment(LyricAlignLeft);
    item->setTextFont(LyricFont::named(u"PingVaroSC-Medium"_s, 14));
    item->setHighlightColor(LQStyle::currentStyle()->CA0);

    auto& appearance = platform::SystemAppearance::instance();
    const auto follow = [item](bool isDark) {
        item->setTextColor(isDark ? LQStyle::currentStyle()->CW0 : QColor(0x191616));
    };
    connect(&appearance, &platform::SystemAppearance::changed, this, follow);
    // The connection serves later changes; the first colour is set here.
    follow(appearance.isDark());
    resize(sizeHint());
}

void LQTrayLyricVC::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        emit doubleClicked();
}
