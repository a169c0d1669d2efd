#pragma once

// Connects the foundation's open ends with the modules above it.
namespace LQCommonAdapter {

// Clicked links run as commands, the gateway follows the environment, the
// shared widgets follow the style, the close button does what the settings say.
void setUp();

} // namespace LQCommonAdapter
