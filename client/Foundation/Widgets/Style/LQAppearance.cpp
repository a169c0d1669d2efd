/*
 * Sets recorded property values on widgets as they enter a window and whenever all views are
 * restyled. An event filter on the application notices widgets being polished, shown or reparented
 * and hands them to enterWindow(), which walks down the tree and restyles the views whose window
 * is new to them. restyle() replays the values by class, leaving out properties the view has
 * customized.
 */
#include "LQAppearance.h"

#include "LQStyledView.h"

#include <QApplication>
#include <QEvent>
#include <map>

namespace {

std::map<QByteArray, LQAppearance>& proxies() {
    // Entries are never erased and a std::map doesn't move them, so a reference from of() stays
    // good while others are added.
    static std::map<QByteArray, LQAppearance> all;
    return all;
}

const char* replayedProperty = nullptr;

// Qt tells a widget that it was reparented, but not those below it, and has no
// event at all for "your window now exists".
class WindowEntryWatcher : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* event) override {
        switch (event->type()) {
        case QEvent::Polish:
        case QEvent::Show:
        case QEvent::ParentChange:
            if (object->isWidgetType())
                LQAppearance::enterWindow(static_cast<QWidget*>(object));
            break;
        default:
            break;
        }
        // Only watches: the event goes on to its widget.
        return false;
    }
};

} // namespace

LQStyledView::LQStyledView() {
    // One watcher serves all views. It belongs to the application, which must exist before the
    // first view; the QPointer turns null when it is destroyed, so a later application gets its
    // own.
    static QPointer<WindowEntryWatcher> watcher;
    if (!watcher) {
        watcher = new WindowEntryWatcher(qApp);
        qApp->installEventFilter(watcher);
    }
}

// A setter run by the replay of its own property doesn't count as customizing; another property
// set meanwhile does.
void LQStyledView::markCustomized(const char* property) {
    if (!replayedProperty || qstrcmp(replayedProperty, property) != 0)
        customized_.insert(property);
}

LQAppearance& LQAppearance::of(const QByteArray& className) {
    return proxies()[className];
}

void LQAppearance::record(const char* property, const QVariant& value) {
    values_.removeIf([&](const auto& earlier) { return earlier.first == property; });
    values_.emplaceBack(property, value);
}

void LQAppearance::enterWindow(QWidget* root) {
    // Until the native window is created, the view counts as being in none.
    QWidget* const window = root->window()->testAttribute(Qt::WA_WState_Created) ? root->window() : nullptr;
    if (auto* const view = dynamic_cast<LQStyledView*>(root))
        enterWindow(view, root, window);
    // A copy, since the callbacks run below may change the list of children.
    const QObjectList children = root->children();
    for (QObject* const child : children) {
        auto* const widget = qobject_cast<QWidget*>(child);
        if (widget && !widget->isWindow())
            enterWindow(widget);
    }
}

void LQAppearance::enterWindow(LQStyledView* view, QWidget* widget, QWidget* window) {
    // A widget that was told within its constructor is told again as what it became.
    if (view->enteredWindow_ == window && view->enteredAs_ == widget->metaObject())
        return;
    // Noted before the callbacks, so that an event they raise doesn't restyle the view again. Null
    // is noted too: a view that leaves a window and returns to it enters anew.
    view->enteredWindow_ = window;
    view->enteredAs_ = widget->metaObject();
    if (!window)
        return;
    restyle(view, widget);
    view->viewDidMoveToWindow();
}

void LQAppearance::restyle(LQStyledView* view, QWidget* widget) {
    QSet<QByteArray> done = view->customized_;
    // From the widget's own class up to its bases; the first value found for a property wins, as
    // `done` then blocks those further up.
    for (const QMetaObject* type = widget->metaObject(); type; type = type->superClass()) {
        const auto proxy =
            proxies().find(QByteArray::fromRawData(type->className(), qsizetype(qstrlen(type->className()))));
        if (proxy == proxies().end())
            continue;
        for (const auto& [property, value] : proxy->second.values_) {
            if (done.contains(property))
                continue;
            done.insert(property);
            replayedProperty = property.constData();
            widget->setProperty(property.constData(), value);
            replayedProperty = nullptr;
        }
    }
    view->viewDidChangeStyle();
}

void LQAppearance::restyleAllViews() {
    // Restyling one view may end another.
    QList<QPointer<QWidget>> widgets;
    for (QWidget* const widget : QApplication::allWidgets())
        widgets << widget;
    for (const QPointer<QWidget>& widget : widgets) {
        auto* const view = dynamic_cast<LQStyledView*>(widget.data());
        // Widgets deleted meanwhile are null here. Views outside a window are passed over, as
        // entering one restyles them.
        if (view && view->enteredWindow_)
            restyle(view, widget);
    }
}
