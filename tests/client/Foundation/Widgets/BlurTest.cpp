/*
 * Checks what LQBlurView and LQToast ask the desktop to blur, reading it back over an X connection
 * of the test's own. The fixture poses as a compositing desktop before a test makes its window: it
 * owns the compositor's selection and puts the blur property on the root window, which its
 * destructor removes. The tests then poll the same property on a widget's native window, because
 * Qt writes it over another connection.
 */
#include "Widgets/Base/LQBlurView.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Window/LQWindow.h"

#include <QApplication>
#include <QTest>
#include <gmock/gmock.h>
#include <xcb/xcb.h>

namespace {

// A desktop that blurs what lies behind windows, as far as they can tell.
class BlurTest : public testing::Test {
protected:
    BlurTest() : x11_(xcb_connect(nullptr, nullptr)) {
        const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(x11_)).data;
        root_ = screen.root;
        blur_ = atom("_KDE_NET_WM_BLUR_BEHIND_REGION");
        const xcb_window_t owner = xcb_generate_id(x11_);
        // This window is never mapped. It exists to own the selection, which lasts as long as its
        // owner does and so goes with the connection.
        xcb_create_window(x11_, 0, owner, root_, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                          screen.root_visual, 0, nullptr);
        xcb_set_selection_owner(x11_, owner, atom("_NET_WM_CM_S0"), XCB_CURRENT_TIME);
        // The property holds no numbers: that it exists on the root window is the whole
        // announcement.
        xcb_change_property(x11_, XCB_PROP_MODE_REPLACE, root_, blur_, XCB_ATOM_CARDINAL, 32, 0, nullptr);
        settle();
    }
    ~BlurTest() override {
        // The root window outlives this connection, so the property would stay for whatever runs
        // next on the same display.
        xcb_delete_property(x11_, root_, blur_);
        settle();
        xcb_disconnect(x11_);
    }

    xcb_atom_t atom(const char* name) const {
        auto* const reply =
            xcb_intern_atom_reply(x11_, xcb_intern_atom(x11_, 0, uint16_t(std::strlen(name)), name), nullptr);
        const xcb_atom_t result = reply->atom;
        free(reply);
        return result;
    }
    // Requests without a reply are only queued. Asking for a reply sends them and waits until the
    // server has handled all that came before it.
    void settle() const { free(xcb_get_input_focus_reply(x11_, xcb_get_input_focus(x11_), nullptr)); }

    // What the desktop blurs behind a window; nothing without a word of it.
    std::optional<QRegion> blurred(const QWidget& window) const {
        auto* const reply = xcb_get_property_reply(
            x11_,
            xcb_get_property(x11_, 0, xcb_window_t(window.winId()), blur_, XCB_ATOM_CARDINAL, 0, 10'000),
            nullptr);
        std::optional<QRegion> region;
        // A missing property has no type and gives nullopt. One without numbers gives an empty
        // region, which is not the same answer.
        if (reply->type != XCB_ATOM_NONE) {
            region.emplace();
            const auto* const numbers = static_cast<const uint32_t*>(xcb_get_property_value(reply));
            // Each rectangle is x, y, width and height. An incomplete rest is left out: of six
            // numbers, only the first four are read.
            for (uint32_t i = 0; i + 3 < reply->value_len; i += 4)
                *region +=
                    QRect(int(numbers[i]), int(numbers[i + 1]), int(numbers[i + 2]), int(numbers[i + 3]));
        }
        free(reply);
        return region;
    }

    xcb_connection_t* x11_;
    xcb_window_t root_;
    xcb_atom_t blur_;
};

TEST_F(BlurTest, LiesBehindTheViewAloneAndGoesWithIt) {
    QWidget window;
    window.resize(400, 300);
    LQBlurView panel(&window);
    panel.setGeometry(100, 50, 200, 100);
    panel.setCornerRadius(8);
    panel.setBlursBehindWindow(true);
    // The window's word of it comes over another connection.
    const auto liesBehindThePanel = [&] {
        // The geometry is read anew at each poll, so after the resize the same check expects 100
        // by 100 at (100, 50).
        return blurred(window) == LQWindow::roundedRegion(panel.geometry(), 8);
    };
    window.show();
    EXPECT_TRUE(QTest::qWaitFor(liesBehindThePanel));
    panel.resize(100, 100);
    EXPECT_TRUE(QTest::qWaitFor(liesBehindThePanel));
    panel.hide();
    // Hiding has to remove the property; an empty region left in its place would not pass.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !blurred(window); }));
}

TEST_F(BlurTest, LeavesWhiteTextsADarkGround) {
    QWidget window;
    window.resize(400, 300);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    LQToast::show("已添加到我喜欢", 60);
    const auto panels = QApplication::allWidgets();
    // The test gets no handle on the toast, so it looks among all widgets for a blur view on show.
    const auto box = std::ranges::find_if(
        panels, [](QWidget* widget) { return widget->isVisible() && qobject_cast<LQBlurView*>(widget); });
    ASSERT_NE(box, panels.end());
    const QColor ground = static_cast<LQBlurView*>(*box)->backgroundColor();
    EXPECT_NEAR(ground.alphaF(), 0.7, 0.01);
    EXPECT_LT(ground.lightness(), 60);
    EXPECT_TRUE(QTest::qWaitFor([&] { return blurred(*(*box)->window()).has_value(); }));
    (*box)->window()->hide();
}

} // namespace
