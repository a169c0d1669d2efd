/*
 * Builds the rows of search suggestions as sections whose items carry an identifier, a height and
 * a data map. Tips given to the constructor are grouped by kind, while history and hot words come
 * in through separate calls. Later calls find a history or hot section again by the "type" in its
 * header, which isOfType compares. History is looked for at index 0 alone, so it has to be added
 * before the hot words.
 */
#include "LQSearchSuggestionsVM.h"

#include "SearchQuery.h"
#include "Widgets/Section/LQSectionHeaderView.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int bottomMargin = 5;

LQItemVM wordItem(const QString& identifier, const QString& word) {
    return {.identifier = identifier,
            .height = LQStyle::currentStyle()->textCellHeight,
            .data = QVariantMap{{u"tip"_s, word}, {u"url"_s, SearchQuery::link(word)}}};
}

LQItemVM header(const QVariantMap& data) {
    return {.height = LQStyle::currentStyle()->sectionHeaderHeight,
            .data = data,
            .viewClass = lqViewClass<LQSectionHeaderView>};
}

// Puts the query into the row's data beside the tip. For "search" the url is built from the tip's
// text; the other kinds keep the url the tip came with, if it has one.
LQItemVM tipItem(const QString& kind, QVariantMap tip, const QString& query) {
    const auto style = LQStyle::currentStyle();
    const bool isText = kind == "search"_L1 || kind == "song"_L1;
    tip[u"query"_s] = query;
    if (kind == "search"_L1)
        tip[u"url"_s] = SearchQuery::link(tip[u"tip"_s].toString());
    return {
        .identifier = kind, .height = isText ? style->textCellHeight : style->imageCellHeight, .data = tip};
}

} // namespace

LQSearchSuggestionsVM::LQSearchSuggestionsVM(const QVariantList& tips, const QString& query) {
    static const QStringList kinds{u"search"_s, u"song"_s, u"artist"_s, u"album"_s};
    QString lastKind;
    size_t limit = 0;
    for (const QVariant& each : tips) {
        const QVariantMap tip = each.toMap();
        const QString kind = tip[u"musicType"_s].toString();
        // A skipped tip leaves lastKind alone, so one that stands between two songs does not split
        // their section.
        if (!kinds.contains(kind))
            continue;
        if (kind != lastKind) {
            const bool isFirst = lastKind.isNull();
            // Has to run before addSection(), while back() is still the previous section. One row
            // there gives this kind 4 - 1 = 3, two give 2, and three would give 1 but are raised
            // to 2.
            limit =
                isFirst ? 2 : std::max<size_t>(2, 4 - std::min<size_t>(4, sections().back().items.size()));
            lastKind = kind;
            LQSectionVM& section = addSection();
            section.header = header({{u"title"_s, tip[u"type"_s].toString()}});
            if (!isFirst) {
                section.header->height = LQStyle::currentStyle()->innerSectionHeaderHeight;
                section.header->viewClass = lqViewClass<LQInnerSectionHeaderView>;
            }
        }
        // At least one section exists here, because the first accepted tip always differs from the
        // null lastKind.
        LQSectionVM& section = *sectionAtIndex(numberOfSections() - 1);
        if (section.items.size() < limit)
            section.addItem(tipItem(kind, tip, query));
    }
}

void LQSearchSuggestionsVM::addHistoryWords(const QStringList& words) {
    if (words.isEmpty())
        return;
    LQSectionVM& section = addSection();
    section.header =
        header({{u"icon"_s, u"ic-trash"_s}, {u"title"_s, u"搜索历史"_s}, {u"type"_s, u"history"_s}});
    for (const QString& word : words)
        section.addItem(wordItem(u"history"_s, word));
    section.footer = LQItemVM{.height = LQStyle::currentStyle()->sectionFooterHeight,
                              .viewClass = lqViewClass<LQSectionFooterView>};
}

// Drops the first row with this text. When the last word goes, the whole section goes with it, so
// that no header and footer stay behind without rows.
void LQSearchSuggestionsVM::removeHistoryWord(const QString& word) {
    if (!isOfType(0, u"history"_s))
        return;
    auto& items = sectionAtIndex(0)->items;
    const auto found = std::ranges::find_if(
        items, [&](const LQItemVM& item) { return item.data.toMap()[u"tip"_s].toString() == word; });
    if (found != items.end())
        items.erase(found);
    if (items.empty())
        removeSectionAtIndex(0);
}

void LQSearchSuggestionsVM::removeAllHistoryWords() {
    if (isOfType(0, u"history"_s))
        removeSectionAtIndex(0);
}

void LQSearchSuggestionsVM::addHotwords(const QStringList& words) {
    if (words.isEmpty())
        return;
    // The section starts with its header only; replaceHotwords then finds it by the type "hot" and
    // fills in the rows.
    addSection().header =
        header({{u"icon"_s, u"ic-refresh"_s}, {u"title"_s, u"热门搜索"_s}, {u"type"_s, u"hot"_s}});
    replaceHotwords(words);
}

// Refills the first hot section in place, keeping its header and position. Without such a section
// nothing changes.
void LQSearchSuggestionsVM::replaceHotwords(const QStringList& words) {
    for (int index = 0; index < numberOfSections(); ++index) {
        if (!isOfType(index, u"hot"_s))
            continue;
        LQSectionVM& section = *sectionAtIndex(index);
        section.items.clear();
        for (const QString& word : words)
            section.addItem(wordItem(u"word"_s, word));
        return;
    }
}

bool LQSearchSuggestionsVM::isOfType(int section, const QString& type) const {
    const LQItemVM* const header = headerInSection(section);
    return header && header->data.toMap()[u"type"_s].toString() == type;
}

double LQSearchSuggestionsVM::contentHeight() const {
    return LQSectionListVM::contentHeight() + bottomMargin;
}
