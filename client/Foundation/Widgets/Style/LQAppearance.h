#pragma once

#include <QByteArray>
#include <QVariant>

class QWidget;
class LQStyledView;

// Property values for all instances of a widget class and its subclasses,
// current and to come:
//
//     LQAppearance::of<LQInput>().record("borderColor", style->CL2);
//
// They are set whenever a view enters a window and at each change of style. A
// subclass's value goes before its base's, a view's own before both.
class LQAppearance {
public:
    template <class View>
    static LQAppearance& of() {
        return of(View::staticMetaObject.className());
    }
    // For classes of modules that this one doesn't know.
    static LQAppearance& of(const QByteArray& className);

    // One value a property; it reaches each view at its next restyling.
    void record(const char* property, const QVariant& value);
    const QList<std::pair<QByteArray, QVariant>>& recorded() const { return values_; }

    // Tells `root` and all below it that they may have entered a window; views
    // that were told already are left alone. Seldom needed: showing and
    // reparenting do it by themselves.
    static void enterWindow(QWidget* root);
    static void restyleAllViews();

private:
    friend class LQStyledView;
    static void enterWindow(LQStyledView* view, QWidget* widget, QWidget* window);
    static void restyle(LQStyledView* view, QWidget* widget);

    QList<std::pair<QByteArray, QVariant>> values_;
};
