/*
 * Fills itself with a multi-line lyric view and passes the current style's colours on to it.
 */
#include "LQImmersiveLyricVC.h"

#include "LQMultiLineLyricVC.h"
#include "LyricFont.h"
#include "Widgets/Style/LQStyle.h"

#include <QStackedLayout>

using namespace Qt::StringLiterals;

LQImmersiveLyricVC::LQImmersiveLyricVC(QWidget* parent)
    : LQView(parent), lyric_(new LQMultiLineLyricVC(this)) {
    (new QStackedLayout(this))->addWidget(lyric_);
}

// The constructor sets no colours; they come from here, and the whole set is replaced each time.
void LQImmersiveLyricVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    lyric_->setStyle({.normalColor = style->secondaryTextOnPicture(),
                      .playingNormalColor = style->CB0,
                      .playingHighlightColor = style->CA0,
                      .font = LyricFont::named(u"PingVaroSC-Regular"_s, 16)});
}
