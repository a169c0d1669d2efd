/*
 * Draws suggestion rows whose text marks the typed query in an accent colour, and a variant with a
 * remove button. updateText keeps the text and query, so that a style change can rebuild both the
 * normal and the highlighted string from them. The history cell reuses all of this and ties the
 * button's visibility to the highlight.
 */
#include "SearchCells.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int highlightInset = 8;
constexpr int removeSize = 16;

QTextCharFormat format(const QFont& font, const QColor& color) {
    QTextCharFormat result;
    result.setFont(font);
    result.setForeground(color);
    return result;
}

} // namespace

// highlightBackground_ has to stay declared before highlightColor_, which takes it as its parent
// during initialisation.
LQSearchMenuItemCell::LQSearchMenuItemCell(QWidget* parent)
    : LQTableViewCell(parent), highlightBackground_(new LQView),
      highlightColor_(new LQView(highlightBackground_)) {
    highlightColor_->setCornerRadius(2);
    highlightColor_->setBackgroundColor(LQStyle::currentStyle()->CA0);
    setHighlightedBackgroundView(highlightBackground_);
}

void LQSearchMenuItemCell::updateText(const QString& text, const QString& query) {
    text_ = text;
    query_ = query;
    const auto style = LQStyle::currentStyle();
    LQAttributedString shown(text);
    shown.add(format(style->F12, style->CB0));
    // An empty query would match at 0 and advance by 0, so the loop would not end.
    if (!query.isEmpty()) {
        // Matching is case-sensitive and continues behind each hit: "aa" in "aaaa" is coloured at
        // 0 and at 2.
        for (qsizetype at = text.indexOf(query); at >= 0; at = text.indexOf(query, at + query.size()))
            shown.addColor(style->CA0, int(at), int(query.size()));
    }
    textLabel()->setAttributedStringValue(shown);
    LQAttributedString highlighted(text);
    highlighted.add(format(style->F12, style->CW0));
    textLabel()->setHighlightedAttributedText(highlighted);
}

void LQSearchMenuItemCell::viewDidChangeStyle() {
    LQTableViewCell::viewDidChangeStyle();
    highlightColor_->setBackgroundColor(LQStyle::currentStyle()->CA0);
    // The text is null until updateText has been given one; there is nothing to rebuild before
    // that.
    if (!text_.isNull())
        updateText(text_, query_);
}

void LQSearchMenuItemCell::layoutSubviews() {
    LQTableViewCell::layoutSubviews();
    highlightColor_->setGeometry(rect().adjusted(highlightInset, 0, -highlightInset, 0));
}

LQSearchHistoryCell::LQSearchHistoryCell(QWidget* parent) : LQSearchMenuItemCell(parent) {
    auto* const remove = new LQIconButton;
    remove->setIconType(LQIconButton::Clear);
    remove->setTitleColor(LQStyle::currentStyle()->CW0);
    remove->setAccessibleName(u"删除"_s);
    remove->resize(removeSize, removeSize);
    // Reads text() at the moment of the click, so the signal carries the word the cell shows then
    // and not the one it had when it was built.
    connect(remove, &QAbstractButton::clicked, this, [this] { emit removeClicked(text()); });
    setAccessoryView(remove);
    remove->hide();
}

void LQSearchHistoryCell::setHighlighted(bool value) {
    LQSearchMenuItemCell::setHighlighted(value);
    accessoryView()->setVisible(value);
}
