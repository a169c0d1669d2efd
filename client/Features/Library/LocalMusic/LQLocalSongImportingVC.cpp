#include "LQLocalSongImportingVC.h"

#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/HUD/LQSpinner.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"

#include <QFontDatabase>

using namespace Qt::StringLiterals;

namespace {
constexpr QSize sheetSize(440, 374);
constexpr int margin = 40;
} // namespace

LQLocalSongImportingVC::LQLocalSongImportingVC(QWidget* parent)
    : LQView(parent), titleLabel_(new LQLabel(u"正在导入中...."_s, this)),
      countLabel_(new LQLabel(u"0/100"_s, this)), indicatorLabel_(new LQLabel(this)),
      indicator_(new LQSpinner(this)) {
    auto* const cancel = new LQSecondaryButton(u"取消"_s, this);
    cancel->setFont(LQStyle::currentStyle()->F16);
    connect(cancel, &LQButton::clicked, this, &LQLocalSongImportingVC::cancelled);

    resize(sheetSize);
    titleLabel_->setAlignment(Qt::AlignCenter);
    titleLabel_->setGeometry(52, 30, width() - 2 * 52, 34);
    countLabel_->setGeometry(margin, 94, width() - 2 * margin, 22);
    indicator_->setGeometry((width() - 50) / 2, 146, 50, 50);
    indicatorLabel_->setElideMode(Qt::ElideMiddle);
    indicatorLabel_->setGeometry(margin, 226, width() - 2 * margin, 24);
    cancel->setGeometry(100, height() - 80, width() - 200, 40);
    setImportingSong({});
    viewDidChangeStyle();
}

void LQLocalSongImportingVC::setCount(qsizetype success, qsizetype total) {
    countLabel_->setText(u"%1/%2"_s.arg(success).arg(total));
}

void LQLocalSongImportingVC::setImportingSong(const QString& path) {
    indicatorLabel_->setText(u"正在导入 : "_s + path);
}

void LQLocalSongImportingVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    setBackgroundColor(style->CC1);
    titleLabel_->setFont(style->FB24);
    QFont digits = style->F16;
    digits.setFamilies(QFontDatabase::systemFont(QFontDatabase::FixedFont).families());
    countLabel_->setFont(digits); // the number keeps its place while it runs
    indicatorLabel_->setFont(style->F16);
    for (LQLabel* const label : {titleLabel_, countLabel_, indicatorLabel_})
        label->setTextColor(style->CB0);
    indicator_->setColor(style->CB0);
}
