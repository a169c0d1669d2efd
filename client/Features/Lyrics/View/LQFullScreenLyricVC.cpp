/*
 * Fills itself with a multi-line lyric view in fixed colours.
 */
#include "LQFullScreenLyricVC.h"

#include "LQMultiLineLyricVC.h"
#include "LyricFont.h"

#include <QStackedLayout>

using namespace Qt::StringLiterals;

LQFullScreenLyricVC::LQFullScreenLyricVC(QWidget* parent) : LQView(parent) {
    auto* const lyric = new LQMultiLineLyricVC(this);
    (new QStackedLayout(this))->addWidget(lyric);
    // Set once, here: these colours don't depend on the style, so there is no viewDidChangeStyle()
    // to set them again.
    lyric->setStyle({.normalColor = Qt::lightGray,
                     .playingNormalColor = Qt::white,
                     .playingHighlightColor = QColor(0xFF410F),
                     .font = LyricFont::named(u"PingVaroSC-Regular"_s, 18)});
}
