#include "LQModalWindow.h"

#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

class Frame : public LQPrimaryBackgroundView {
public:
    explicit Frame(QWidget* framed) : view_(framed) {
        const QSize size = view_->testAttribute(Qt::WA_Resized) ? view_->size() : view_->sizeHint();
        view_->setParent(this);
        title_.setParent(this);
        title_.setFont(LQStyle::currentStyle()->FB16);
        title_.setText(view_->windowTitle());
        closeButton_.setParent(this);
        closeButton_.setIcon(u"common-close-dark"_s);
        closeButton_.setAccessibleName(u"关闭"_s);
        closeButton_.setGeometry(10, 10, 32, 32);
        QObject::connect(&closeButton_, &LQButton::clicked, this, [this] { window()->close(); });
        resize(size);
    }

protected:
    void resizeEvent(QResizeEvent* event) override {
        LQPrimaryBackgroundView::resizeEvent(event);
        view_->setGeometry(rect());
        const QSize natural = title_.sizeHint();
        title_.setGeometry((width() - natural.width()) / 2, 30, natural.width(), natural.height());
    }

private:
    QWidget* view_;
    LQPrimaryLabel title_;
    LQToolbarButton closeButton_;
};

} // namespace

void LQModalWindow::setContentView(QWidget* view) {
    auto* const frame = new Frame(view);
    LQWindow::setContentView(frame);
    if (auto* const framed = qobject_cast<LQView*>(view)) // its ground lies over the frame's
        framed->setCornerRadius(frame->cornerRadius());
}
