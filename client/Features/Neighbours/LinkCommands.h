#pragma once

// The product's links ("pelora://song/1"), and what else pages ask of features
// without a module: sharing, the preview of a picture.
void registerLinkCommands();
