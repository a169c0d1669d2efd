/*
 * Checks that drag events for a view go first to another object, and to the view's own handlers
 * when that object does not answer or is gone. Both sides write down what they hear, so the two
 * lists show who handled each event.
 */
#include "Widgets/Base/LQDragForwarding.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Controller : QObject {
    bool event(QEvent* event) override {
        // Anything else falls to QObject, which returns false for a drag move. That is the sign
        // that the view should handle it.
        if (event->type() != QEvent::DragEnter && event->type() != QEvent::Drop)
            return QObject::event(event);
        auto* drop = static_cast<QDropEvent*>(event);
        heard << drop->mimeData()->text();
        drop->acceptProposedAction();
        return true;
    }
    QStringList heard;
};

struct View : QWidget {
    void dragEnterEvent(QDragEnterEvent*) override { heard << "enter"; }
    void dragMoveEvent(QDragMoveEvent*) override { heard << "move"; }
    QStringList heard;
};

TEST(DragForwarding, AnotherObjectAnswersAndTheViewWhereItDoesNot) {
    View view;
    auto controller = std::make_unique<Controller>();
    // A call without a target must not keep the next one from taking effect.
    LQDragForwarding::forward(&view, nullptr);
    LQDragForwarding::forward(&view, controller.get());
    QMimeData song;
    song.setText("song");
    const auto enter = [&] {
        QDragEnterEvent event({5, 5}, Qt::CopyAction, &song, Qt::LeftButton, {});
        QApplication::sendEvent(&view, &event);
        return event.isAccepted();
    };

    EXPECT_TRUE(enter());
    QDragMoveEvent move({6, 6}, Qt::CopyAction, &song, Qt::LeftButton, {});
    QApplication::sendEvent(&view, &move);
    QDropEvent drop({6, 6}, Qt::CopyAction, &song, Qt::LeftButton, {});
    QApplication::sendEvent(&view, &drop);
    EXPECT_THAT(controller->heard, ElementsAre("song", "song"));
    EXPECT_THAT(view.heard, ElementsAre("move"));

    // The forwarding is still set up when its target dies; the next event has to reach the view
    // and not a dangling pointer.
    controller.reset();
    enter();
    EXPECT_THAT(view.heard, ElementsAre("move", "enter"));
}

} // namespace
