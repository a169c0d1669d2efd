#pragma once

#include "Pages/Container/LQVisitHistoryLogger.h"
#include "Pages/Container/LQWebContainers.h"

#include <QPointer>

class QStackedLayout;

// The rows beside the pages, as far as pages must know them.
struct SidebarRows {
    std::function<int(const QUrl& page)> rowOf = [](const QUrl&) { return -1; }; // -1: it has none
    std::function<void(int row, bool logHistory)> select = [](int, bool) {};     // -1: none
};

// Decides which page the main window shows. The sidebar pages that were shown last
// keep containers of their own, and their state with them; every other page takes
// the default one.
//
// The window places contentView() and drives the rest by commands: see
// registerWebContainerCommands(). No page engine is loaded before the first page.
class LQWebContainerFactory {
public:
    static LQWebContainerFactory& sharedInstance(); // ends with the application

    // Shows one thing at a time, edge to edge; its owner may delete it.
    QWidget& contentView();

    // The page of a sidebar entry, as it was left not long ago. `log`: into the history.
    void selectMenuAction(const QUrl& url, bool log);
    // Any other page. `source` names the control that led there.
    void gotoURL(const QUrl& url, bool log, const QString& source = {});
    // Asks for the settings page each time; without one nothing happens.
    void showSetting(bool log);
    void setSettingsPage(std::function<QWidget&()> make) { settingsPage_ = std::move(make); }
    void setSidebar(SidebarRows rows) { sidebar_ = std::move(rows); }
    const SidebarRows& sidebar() const { return sidebar_; }
    void goBack();
    void goForward();
    void refresh(); // the page shown last

    LQVisitHistoryLogger& visitHistory() { return history_; }
    LQWebViewController* currentWebContainer() const { return current_; } // null before the first page

private:
    LQWebContainerFactory() = default;
    void show(QWidget& view);
    QPointer<LQSingleDocumentWebContainer> takeSidebarPage(const QUrl& url); // null: it isn't there
    void showVisit(const std::optional<QUrl>& visit);

    LQVisitHistoryLogger history_;
    std::function<QWidget&()> settingsPage_;
    SidebarRows sidebar_;
    QPointer<QWidget> contentView_;                              // owns all containers
    QStackedLayout* places_ = nullptr;                           // of the content view
    QList<QPointer<LQSingleDocumentWebContainer>> sidebarPages_; // shown last comes first
    QPointer<LQWebContainer> default_;
    QPointer<LQWebViewController> current_;
};

// "tab" (index, logHistory), "goto" (url, source), "showSetting" (logHistory), "refresh", "container/back"
void registerWebContainerCommands();
