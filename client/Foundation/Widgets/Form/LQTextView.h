#pragma once

#include "LQTextBox.h"

class TextEdit;

// Several lines of text in a rounded box. Return and Tab are part of the text, unless
// Tab is told to leave it; Control-Tab and Shift-Tab always do.
class LQTextView : public LQTextBox {
    Q_OBJECT
public:
    explicit LQTextView(QWidget* parent = nullptr);

    QString text() const override;
    // Unlike the user's typing this is not announced.
    void setText(const QString& text) override;
    void setPlaceholder(const QString& text);
    void setTabChangesFocus(bool changes);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {120, 54}; }

protected:
    void colorText() override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    TextEdit* edit_;
};
