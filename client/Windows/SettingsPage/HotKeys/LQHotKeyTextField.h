#pragma once

#include "Desktop/HotKeys/LQHotKey.h"
#include "Widgets/Style/LQStyledView.h"

#include <QWidget>

// Shows a hot key and records another one: after a click, or Space or Return when
// it has the keyboard, it takes every key of the application until a combination
// is complete. Escape and Delete alone, and a click elsewhere, leave the old key.
class LQHotKeyTextField : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    explicit LQHotKeyTextField(QWidget* parent = nullptr);

    LQHotKey hotKey() const { return hotKey_; }
    void setHotKey(const LQHotKey& key);
    bool isRecording() const { return recording_; }

    QSize sizeHint() const override { return {152, 32}; }
    void viewDidChangeStyle() override { update(); }

signals:
    void recordingChanged(bool recording);
    // The recording has ended with this key, which may have no modifiers, or no
    // character. The field shows it; whether it holds is the receiver's to say.
    void hotKeyRecorded(const LQHotKey& key);

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void beginRecording();
    void endRecording();
    void takeKey(const QKeyEvent& event);

    LQHotKey hotKey_;
    LQHotKey held_; // so far, while recording
    bool recording_ = false;
    bool hasSeenKeyDown_ = false;
};
