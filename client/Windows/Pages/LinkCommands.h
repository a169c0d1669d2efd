#pragma once

// The product's links ("pelora://song/1"), and the preview of a picture.
void registerLinkCommands();
