/*
 * Shows two modal windows: a grid of sharing targets and a page with a QR code. Both are laid out
 * by hand from the constants below. The picker relies on show() returning only once the window is
 * closed, since it reads the choice right after it.
 */
#include "ShareWindows.h"

#include "QRCode.h"
#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQModalWindow.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int inARow = 3;
constexpr QSize buttonSize(80, 111);
constexpr QPoint firstButton(50, 99);
constexpr QPoint buttonStep(130, 161);
constexpr int bottomMargin = 70;
// Leaves the same 50 at the right as at the left: 50 + 2 * 130 + 80 + 50 = 440. It has to change
// along with inARow, the step or the button size.
constexpr int pickerWidth = 440;

constexpr QSize codePageSize(432, 432);
constexpr int codeSize = 168;
constexpr int codeTop = 120;
constexpr int tipsGap = 15;

class SharingButton : public LQButton {
public:
    SharingButton(const LQSharingService& service, QWidget* parent) : LQButton(service.title, parent) {
        setImage(LQImageUtils::imageNamed(service.icon));
        setImagePosition(ImageAbove);
        // The title style is otherwise set only on a style change, so it is applied once here. The
        // qualified name makes plain that no override in a subclass runs during construction.
        SharingButton::viewDidChangeStyle();
    }
    void viewDidChangeStyle() override { setTitleStyle(u"F14_CB0"_s); }
};

} // namespace

const LQSharingService* pickSharingService() {
    const auto& services = LQSharingService::all();
    // Rounds up, so six services make (6 + 2) / 3 = 2 rows and seven would make 3. Two rows give a
    // height of 99 + 161 + 111 + 70 = 441.
    const int rows = (int(services.size()) + inARow - 1) / inARow;
    const LQSharingService* chosen = nullptr;

    LQModalWindow window;
    auto* const page = new LQSecondaryBackgroundView;
    page->setWindowTitle(u"分享至"_s);
    page->resize(pickerWidth,
                 firstButton.y() + (rows - 1) * buttonStep.y() + buttonSize.height() + bottomMargin);
    for (int index = 0; index < services.size(); ++index) {
        auto* const button = new SharingButton(services[index], page);
        // Index 4 is column 1 of row 1 and so lands at (180, 260).
        button->setGeometry(
            QRect(firstButton + QPoint(index % inARow * buttonStep.x(), index / inARow * buttonStep.y()),
                  buttonSize));
        // The locals may be captured by reference because the function is still in show() when a
        // button is clicked; index changes with the loop and is copied. Closing the window in
        // another way leaves chosen null.
        QObject::connect(button, &QAbstractButton::clicked, &window, [&, index] {
            chosen = &services[index];
            window.close();
        });
    }
    window.setContentView(page);
    window.show();
    return chosen;
}

void showQRCode(const QString& link, const QString& title, const QString& tips) {
    LQModalWindow window;
    auto* const page = new LQSecondaryBackgroundView;
    page->setWindowTitle(title);
    page->resize(codePageSize);
    auto* const code = new LQImageView(qrCode(link, codeSize, LQImageUtils::screenScale()), page);
    code->setAccessibleName(u"二维码"_s);
    code->setGeometry((codePageSize.width() - codeSize) / 2, codeTop, codeSize, codeSize);
    auto* const label = new LQSecondaryLabel(tips, page);
    label->setFont(LQStyle::currentStyle()->F12);
    label->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    // The font has to be set before this, as sizeHint() depends on it.
    label->setGeometry(0, codeTop + codeSize + tipsGap, codePageSize.width(), label->sizeHint().height());
    window.setContentView(page);
    window.show();
}
