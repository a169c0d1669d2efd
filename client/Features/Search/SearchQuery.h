#pragma once

#include <QString>

// Where a query leads. All addresses are complete and escaped.
namespace SearchQuery {

// Where the text came from. Only people may type commands: what a page or a
// link brings along is searched, unless it is an address to open.
enum class Origin { Typed, Linked };

// Whether the text is itself something for the command router.
bool isAddress(const QString& query, Origin origin);

// The hosted page of results; `tab` ("artist") may be empty.
QString resultsPage(const QString& query, const QString& tab = {});
// The command that searches for this text.
QString link(const QString& query);

} // namespace SearchQuery
