#pragma once

#include <QPointer>
#include <QString>

#include <functional>
#include <memory>
#include <mutex>

class LQLocalSongImportingVC;
class LQWindow;

// The window over the main one while songs are imported. The importing thread tells
// of every song; the window shows the latest state whenever the main thread gets to it.
class ImportProgress : public std::enable_shared_from_this<ImportProgress> {
public:
    // Main thread; returns at once. An earlier import's window closes. This one's comes only when the
    // import takes its time: what is over in a blink would take the keyboard from the window below.
    static std::shared_ptr<ImportProgress> begin(qsizetype total, std::function<void()> cancel);
    void end(); // main thread

    void setImportingSong(const QString& path); // any thread
    void setSuccessCount(qsizetype count);

private:
    struct State {
        QString path;
        qsizetype success = 0;
    };
    void open(const std::function<void()>& cancel);
    void change(const std::function<void(State&)>& change);
    void show();

    QPointer<LQWindow> window_;
    QPointer<LQLocalSongImportingVC> view_;
    qsizetype total_ = 0;
    bool hasEnded_ = false;

    std::mutex mutex_; // of these:
    State state_;
    bool isUpdatePending_ = false;
};
