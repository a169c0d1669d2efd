#pragma once

#include "Widgets/ViewModel/LQSectionListVM.h"

#include <QStringList>

// The suggestions as sections. A row's data holds at least "tip", its text, and
// "url", the command that choosing it runs; a header's "title" and perhaps "type"
// ("history" or "hot") and "icon".
class LQSearchSuggestionsVM : public LQSectionListVM {
public:
    LQSearchSuggestionsVM() = default;
    // The service's tips for a typed text: the first kind gets two rows, each
    // further one what the one before has left of four.
    LQSearchSuggestionsVM(const QVariantList& tips, const QString& query);

    void addHistoryWords(const QStringList& words);
    void removeHistoryWord(const QString& word);
    void removeAllHistoryWords();
    void addHotwords(const QStringList& words);
    void replaceHotwords(const QStringList& words);

    bool isOfType(int section, const QString& type) const;
    double contentHeight() const;
};
