#include "LQModalWindow.h"

#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

namespace {

class Frame : public LQPrimaryBackgroundView {
public:
    explicit Frame(QWidget* framed) : view(framed) {
        const QSize size = view->testAttribute(Qt::WA_Resized) ? view->size() : view->sizeHint();
        view->setParent(this);
        title.setParent(this);
        title.setFont(LQStyle::currentStyle()->FB16);
        title.setText(view->windowTitle());
        closeButton.setParent(this);
        closeButton.setIcon(QStringLiteral("common-close-dark"));
        closeButton.setAccessibleName(QStringLiteral("关闭"));
        closeButton.setGeometry(10, 10, 32, 32);
        QObject::connect(&closeButton, &LQButton::clicked, this, [this] { window()->close(); });
        resize(size);
    }

protected:
    void resizeEvent(QResizeEvent* event) override {
        LQPrimaryBackgroundView::resizeEvent(event);
        view->setGeometry(rect());
        const QSize natural = title.sizeHint();
        title.setGeometry((width() - natural.width()) / 2, 30, natural.width(), natural.height());
    }

private:
    QWidget* view;
    LQPrimaryLabel title;
    LQToolbarButton closeButton;
};

} // namespace

void LQModalWindow::setContentView(QWidget* view) {
    LQWindow::setContentView(new Frame(view));
}
