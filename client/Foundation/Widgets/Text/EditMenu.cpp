#include "EditMenu.h"

#include "Widgets/Menu/LQSystemMenuView.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMimeData>
#include <QPointer>
#include <QTextEdit>

using namespace Qt::StringLiterals;

namespace {

struct State {
    bool canEdit, canUndo, canRedo, hasSelection, canCopy, hasText;
};

template <class Field>
void execFor(Field& field, QWidget& widget, const QPoint& place, const State& can,
             const std::function<void()>& remove) {
    const bool canPaste = can.canEdit && QGuiApplication::clipboard()->mimeData()->hasText();
    const struct {
        QString title;
        QKeySequence keys;
        bool isEnabled;
        std::function<void()> run;
    } items[] = {
        {u"撤销"_s, QKeySequence::Undo, can.canEdit && can.canUndo, [&] { field.undo(); }},
        {u"重做"_s, QKeySequence::Redo, can.canEdit && can.canRedo, [&] { field.redo(); }},
        {},
        {u"剪切"_s, QKeySequence::Cut, can.canEdit && can.canCopy, [&] { field.cut(); }},
        {u"复制"_s, QKeySequence::Copy, can.canCopy, [&] { field.copy(); }},
        {u"粘贴"_s, QKeySequence::Paste, canPaste, [&] { field.paste(); }},
        {u"删除"_s, {}, can.canEdit && can.hasSelection, remove},
        {},
        {u"全选"_s, QKeySequence::SelectAll, can.hasText, [&] { field.selectAll(); }},
    };
    const QPointer menu(new LQMenu(&widget)); // ends earlier when the field does
    for (const auto& item : items) {
        if (item.title.isNull()) {
            menu->addSeparator();
            continue;
        }
        auto* const action = LQSystemMenuView::itemWithTitle(item.title, {}, menu, item.run);
        static_cast<LQSystemMenuView*>(action->defaultWidget())->setKeys(item.keys);
        action->setEnabled(item.isEnabled);
        menu->addAction(action);
    }
    menu->exec(place);
    delete menu;
}

} // namespace

void EditMenu::exec(QLineEdit& field, const QPoint& place) {
    const bool hasSelection = field.hasSelectedText();
    execFor(field, field, place,
            {!field.isReadOnly(), field.isUndoAvailable(), field.isRedoAvailable(), hasSelection,
             hasSelection && field.echoMode() == QLineEdit::Normal, !field.text().isEmpty()},
            [&] { field.del(); });
}

void EditMenu::exec(QTextEdit& field, const QPoint& place) {
    const QTextDocument& text = *field.document();
    const bool hasSelection = field.textCursor().hasSelection();
    execFor(field, field, place,
            {!field.isReadOnly(), text.isUndoAvailable(), text.isRedoAvailable(), hasSelection, hasSelection,
             !text.isEmpty()},
            [&] { field.textCursor().removeSelectedText(); });
}

void EditMenu::exec(platform::WebPage& page, const platform::WebTextField& field, const QPoint& place) {
    execFor(page, page.view(), place,
            {true, field.canUndo, field.canRedo, field.hasSelection, field.canCopy, field.hasText},
            [&] { page.removeSelection(); });
}
