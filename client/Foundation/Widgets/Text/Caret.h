#pragma once

#include <QBasicTimer>
#include <QColor>
#include <QObject>

class QWidget;

// The blinking line where text is typed, in a colour of its own; Qt's has the
// text's colour or the ground's opposite. The editor draws it and says when it moves.
class Caret : public QObject {
    Q_OBJECT
public:
    explicit Caret(QWidget* canvas);

    void setColor(const QColor& value);
    // After each move and each key, so that it never blinks off while typing.
    void show();
    void hide();
    // `place` is the editor's cursorRect().
    void paint(const QRect& place) const;

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    QWidget* canvas_;
    QColor color_;
    QBasicTimer blink_;
    bool shown_ = false;
};
