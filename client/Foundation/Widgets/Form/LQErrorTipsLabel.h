#pragma once

#include "Widgets/Label/LQLabel.h"

// Where a form's owner shows what is wrong: a warning sign and the text in the
// style's error colour. Without a text it shows nothing and takes no room.
class LQErrorTipsLabel : public LQLabel {
    Q_OBJECT
public:
    explicit LQErrorTipsLabel(QWidget* parent = nullptr);

    // Read out by assistive tools as well.
    void setText(const QString& text);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
};
