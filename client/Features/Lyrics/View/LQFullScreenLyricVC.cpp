#include "LQFullScreenLyricVC.h"

#include "Widgets/Label/LQLabel.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

LQFullScreenLyricVC::LQFullScreenLyricVC(QWidget* parent) : LQView(parent) {
    auto* const label = new LQLabel(u"暂无歌词"_s, this);
    label->setAlignment(Qt::AlignCenter);
    (new QVBoxLayout(this))->addWidget(label);
}
