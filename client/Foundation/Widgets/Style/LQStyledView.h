#pragma once

#include <QByteArray>
#include <QPointer>
#include <QSet>
#include <QWidget>

// Mixed into every widget that takes part in styling or has to know when it
// enters a window: class LQLabel : public QLabel, public LQStyledView.
//
// A view counts as in a window once its top-level widget has a native window.
// Panels that are built but not yet placed are in none.
class LQStyledView {
public:
    LQStyledView();
    virtual ~LQStyledView() = default;

    // Reads fonts and colours from LQStyle::currentStyle(). Called when the view
    // enters a window and at each change of style, after the class's recorded
    // properties have been set; never within a constructor.
    virtual void viewDidChangeStyle() {}
    // Called once for each window entered, after viewDidChangeStyle(). The
    // view's children may not have been told yet.
    virtual void viewDidMoveToWindow() {}

protected:
    // For the setters of properties that LQAppearance may record: from then on
    // the view's own value stays. Constructors set their fields directly.
    void markCustomized(const char* property);

private:
    friend class LQAppearance;
    QSet<QByteArray> customized_;
    QPointer<QWidget> enteredWindow_;
    const QMetaObject* enteredAs_ = nullptr;
};
