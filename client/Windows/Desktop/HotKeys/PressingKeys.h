#pragma once

#include <QObject>

// Rules, in the whole application, the keys that press something.
//
// Space and Return are the button's that has the keyboard, before they are a menu item's. Held down, a key
// presses only once, also in pages and dialogs: it would confirm what it has just asked for.
class PressingKeys : public QObject {
public:
    static const PressingKeys& instance(); // at work from the first call on

    bool isHeld() const { return isHeld_; } // the key that was pressed last

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    PressingKeys();

    std::pair<quint32, quint64> released_; // scan code and time
    bool isHeld_ = false;
};
