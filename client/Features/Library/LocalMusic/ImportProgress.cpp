#include "ImportProgress.h"

#include "LQLocalSongImportingVC.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/MainThread.h"

#include <QApplication>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// The one with the keyboard. Files that the application was started with come before any has it.
QWidget* windowBelow() {
    if (QWidget* const key = LQWindow::keyWindow())
        return key;
    const auto windows = QApplication::topLevelWidgets();
    const auto found = std::ranges::find_if(windows, [](const QWidget* window) {
        return window->isVisible() && window->windowType() == Qt::Window;
    });
    return found == windows.end() ? nullptr : *found;
}

} // namespace

std::shared_ptr<ImportProgress> ImportProgress::begin(qsizetype total, std::function<void()> cancel) {
    static std::weak_ptr<ImportProgress> current;
    if (const auto earlier = current.lock())
        earlier->end();
    auto progress = std::make_shared<ImportProgress>();
    current = progress;
    progress->total_ = total;
    QTimer::singleShot(300ms, qApp, [self = std::weak_ptr(progress), cancel = std::move(cancel)] {
        if (const auto pending = self.lock(); pending && !pending->hasEnded_)
            pending->open(cancel);
    });
    return progress;
}

void ImportProgress::open(const std::function<void()>& cancel) {
    QWidget* const parent = windowBelow();
    auto* const view = new LQLocalSongImportingVC;
    auto* const window = new LQWindow(LQWindow::Modal);
    view_ = view;
    window_ = window;
    window->setWindowTitle(u"正在导入"_s);
    window->setContentView(view);
    window->setWindowShouldClose([cancel] {
        cancel();
        return true; // also when the application ends, which it would keep from it otherwise
    });
    QObject::connect(view, &LQLocalSongImportingVC::cancelled, window, cancel);
    show();
    // Blocks that window alone, and not who began: the import is still to start.
    window->setWindowModality(Qt::WindowModal);
    window->setParentWindow(parent);
    window->centerOn(parent);
    view->setFocus(); // no ring around the way out
    static_cast<QWidget*>(window)->show();
}

void ImportProgress::end() {
    hasEnded_ = true;
    if (!window_)
        return;
    window_->setWindowShouldClose({});
    window_->close();
    window_->deleteLater();
    window_ = nullptr;
}

void ImportProgress::setImportingSong(const QString& path) {
    change([&](State& state) { state.path = path; });
}

void ImportProgress::setSuccessCount(qsizetype count) {
    change([&](State& state) { state.success = count; });
}

void ImportProgress::change(const std::function<void(State&)>& change) {
    const std::lock_guard lock(mutex_);
    change(state_);
    if (!std::exchange(isUpdatePending_, true))
        platform::runOnMainThread([self = shared_from_this()] {
            // Nobody reads hundreds of names a second.
            QTimer::singleShot(50, qApp, [self] { self->show(); });
        });
}

void ImportProgress::show() {
    std::unique_lock lock(mutex_);
    const State state = state_;
    isUpdatePending_ = false;
    lock.unlock();
    if (!view_)
        return;
    view_->setCount(state.success, total_);
    view_->setImportingSong(state.path);
}
