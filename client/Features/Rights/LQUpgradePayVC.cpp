#include "LQUpgradePayVC.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Window/LQModalWindow.h"

#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
constexpr int pictureSide = 320, shownSide = 200;
}

void LQUpgradePayVC::showWithCopyId(qint64 copyId, LQCopyOperationCondition::Operation operation) {
    static std::unique_ptr<LQImageView> loading; // a later request takes its place
    const QString song = QString::fromLatin1(
        QUrl::toPercentEncoding(LQServiceSettings::sitePage(u"/song/%1?ref=promotion"_s.arg(copyId))));
    loading = std::make_unique<LQImageView>();
    loading->setImageSize({pictureSide, pictureSide});
    loading->setImageDidLoadBlock([operation](const QImage& code) {
        // The view that calls can't go yet, and the window keeps its caller waiting.
        QTimer::singleShot(0, qApp, [operation, code] {
            loading.reset();
            if (code.isNull())
                return;
            LQModalWindow window;
            window.setContentView(new LQUpgradePayVC(operation, code));
            window.show();
        });
    });
    loading->setImageUrl(LQServiceSettings::sitePage(u"/qrcode?w=%1&u="_s.arg(pictureSide) + song));
}

LQUpgradePayVC::LQUpgradePayVC(LQCopyOperationCondition::Operation operation, const QImage& code) {
    setWindowTitle(u"此歌曲需购买后可%1"_s.arg(operation == LQCopyOperationCondition::Listening ? u"播放"_s
                                                                                                : u"下载"_s));
    auto* const picture = new LQImageView(code);
    picture->setFixedSize(shownSide, shownSide);
    picture->setImageScaling(LQImageView::ScaleToFill);
    picture->setCornerLevel(2);
    picture->setAccessibleName(u"购买二维码"_s);
    auto* const rows = new QVBoxLayout(this);
    rows->setContentsMargins(40, 76, 40, 32);
    rows->setSpacing(16);
    rows->addWidget(picture, 0, Qt::AlignCenter);
    rows->addWidget(new LQSecondaryLabel(u"用手机扫码购买"_s), 0, Qt::AlignCenter);
    resize(340, 340);
}
