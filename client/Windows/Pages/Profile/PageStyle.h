#pragma once

#include "platform/WebEngine.h"

// The client's look for pages: the style's values as custom properties of the
// root element from its first moment, and the theme's sheet for those of the
// service. New pages follow each change of the style; those on show are told by
// their containers.
namespace PageStyle {

// The owner ends before the engine.
void install(platform::WebEngine& engine, QObject& owner);

} // namespace PageStyle
