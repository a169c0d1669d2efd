#include "LQImmersiveLyricVC.h"

#include "LQMultiLineLyricVC.h"
#include "LyricFont.h"
#include "Widgets/Style/LQStyle.h"

#include <QStackedLayout>

using namespace Qt::StringLiterals;

LQImmersiveLyricVC::LQImmersiveLyricVC(QWidget* parent) : LQView(parent) {
    auto* const lyric = new LQMultiLineLyricVC(this);
    (new QStackedLayout(this))->addWidget(lyric);
    lyricView_ = lyric->lyricView();
}

void LQImmersiveLyricVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    lyricView_->setStyle({.normalColor = style->CB1,
                          .playingNormalColor = style->CB0,
                          .playingHighlightColor = style->CA0,
                          .font = LyricFont::named(u"PingVaroSC-Regular"_s, 16)});
}
