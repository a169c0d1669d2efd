#pragma once

// The router's own commands, which know no feature: another command's URL, a
// toast, and web pages (with "_outside" in the browser, with "_alert" in an
// alert, else in the window).
void registerShellCommands();
