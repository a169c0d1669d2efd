#pragma once

// Sets the router up for the client: its valves, every command, and the links
// that stand for commands.
namespace LQShellAdapter {

void setUp(); // once, before the first command

} // namespace LQShellAdapter
