/*
 * Puts a button over a window and swaps it for a panel of developer actions. open() makes the
 * button, whose click leads to openPanel(); that hides the button and builds one item for each
 * entry of the action table. The panel's Close item reverses the swap. The widgets are kept in
 * guarded pointers, which turn null when a parent window destroys them, so deleting them again
 * does no harm.
 */
#include "LQDebugManager.h"

#include "Base/Core/LQLogFactory.h"
#include "LQDebugConsole.h"
#include "Shell/LQShell.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Base/LQPanGesture.h"
#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQButton.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QGuiApplication>
#include <QSplitter>

using namespace Qt::StringLiterals;

namespace {

constexpr int panelSide = 200, inset = 2;

QPointer<LQButton> indicatorButton;
QPointer<LQView> indicatorView;
QPointer<QSplitter> splitVC;

// The panel shows these in this order, in two columns. Six entries fit: the third row ends at 2 +
// 40 + 2 * 53 + 50 = 198 of 200, and a fourth would start at 201. The actions are plain function
// pointers, so their lambdas can't capture anything.
const struct {
    QString title;
    void (*action)();
} actions[] = {
    {u"API"_s,
     [] {
         LQShell::sharedInstance().exec(u"lqcommand://download/add"_s,
                                        {{u"songIds"_s, u"1001,1002,1003,1004,1005,1006,1007,1008,1009"_s}});
     }},
    {u"界面比对"_s, [] {}},
    {u"拷贝日志地址"_s,
     [] { QGuiApplication::clipboard()->setText(LQStatistics::debugVerificationURL().toString()); }},
    {u"埋点验证"_s, [] { QDesktopServices::openUrl(LQStatistics::debugVerificationURL()); }},
    {u"调试日志"_s, [] { LQDebugConsole::showDebugConsole(); }},
};

// The button becomes a child of the panel, which must exist by now and later takes the button with
// it.
LQButton* addButton(const QString& title, const QRect& place) {
    auto* const button = new LQButton(title, indicatorView);
    QFont font = button->font();
    font.setPixelSize(12);
    button->setFont(font);
    button->setTitleColor(Qt::white);
    button->setBackgroundColor(QColor(255, 255, 255, 40));
    button->setHighlightedBackgroundColor(QColor(255, 0, 0, 51));
    button->setGeometry(place);
    return button;
}

} // namespace

void LQDebugManager::open(QWidget* window) {
    // Removes an earlier button and panel, so that opening twice leaves one button.
    close();
    indicatorButton = new LQButton(u"D"_s, window);
    QFont font = indicatorButton->font();
    font.setPixelSize(30);
    indicatorButton->setFont(font);
    indicatorButton->setTitleColor(Qt::white);
    indicatorButton->setBackgroundColor(QColor(255, 149, 0));
    indicatorButton->setCornerRadius(4);
    indicatorButton->setGeometry(20, 100, 40, 40);
    LQPanGesture::addInsideOfSuperBounds(indicatorButton);
    QObject::connect(indicatorButton, &LQButton::clicked, &LQDebugManager::openPanel);
    indicatorButton->show();
    indicatorButton->raise();
}

void LQDebugManager::close() {
    delete indicatorButton;
    delete indicatorView;
}

void LQDebugManager::openSplitVC(QWidget* window) {
    // Replaces the panes of an earlier call; close() leaves them alone.
    delete splitVC;
    splitVC = new QSplitter(window);
    splitVC->setGeometry(80, 80, 400, 400);
    splitVC->setHandleWidth(1);
    splitVC->setChildrenCollapsible(false);
    for (const Qt::GlobalColor color : {Qt::green, Qt::red}) {
        auto* const pane = new LQView;
        pane->setBackgroundColor(color);
        pane->setMinimumWidth(100);
        splitVC->addWidget(pane);
    }
    splitVC->show();
    splitVC->raise();
}

QRect LQDebugManager::panelFrame(const QRect& button, const QSize& window) {
    QRect panel(0, 0, panelSide, panelSide);
    panel.moveCenter(button.center());
    // For the button at 20, 100 with side 40, centring gives left -60 and top 20; left becomes 0
    // and top stays in a window that is tall enough. The outer max wins in a window smaller than
    // the panel, so its upper left corner stays visible.
    panel.moveLeft(std::max(0, std::min(panel.left(), window.width() - panelSide)));
    panel.moveTop(std::max(0, std::min(panel.top(), window.height() - panelSide)));
    return panel;
}

void LQDebugManager::openPanel() {
    indicatorView = new LQView(indicatorButton->parentWidget());
    indicatorView->setBackgroundColor(QColor(0, 0, 0, 180)); // white titles over any page
    indicatorView->setGeometry(
        panelFrame(indicatorButton->geometry(), indicatorButton->parentWidget()->size()));

    // This gives 196 and 93: the columns start at 2 and 105, and the second ends at 198.
    const int width = panelSide - 2 * inset, itemWidth = (width - 10) / 2;
    auto* const closeItem = addButton(u"Close"_s, {inset, inset, width, 30});
    // The panel owns the button that is just sending this signal, so it is deleted later and only
    // hidden at once.
    QObject::connect(closeItem, &LQButton::clicked, indicatorButton, [] {
        indicatorView->deleteLater();
        indicatorView->hide();
        indicatorButton->show();
    });
    int index = 0;
    for (const auto& [title, action] : actions) {
        const QPoint place(inset + index % 2 * (itemWidth + 10), inset + 40 + index / 2 * 53);
        auto* const item = addButton(title, {place, QSize(itemWidth, 50)});
        // The title may be captured by reference because the table lives as long as the program.
        QObject::connect(item, &LQButton::clicked, indicatorView, [&title, action] {
            LQLog(u"Default"_s, u"debug: "_s + title);
            action();
        });
        ++index;
    }
    indicatorButton->hide();
    indicatorView->show();
    indicatorView->raise();
}
