#pragma once

// Sets the router up for the client: its valves, who signs a user in, and the
// commands and page events that each module brings.
namespace LQShellAdapter {

void setUp(); // once, before the first command

} // namespace LQShellAdapter
