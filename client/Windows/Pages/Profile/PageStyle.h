#pragma once

class QWebEngineProfile;

// The client's look for every page of a profile: the style's values as custom
// properties of the root element from its first moment, and the theme's sheet.
// New pages follow each change of the style; those on show are told by their
// containers.
namespace PageStyle {

void install(QWebEngineProfile& profile);

} // namespace PageStyle
