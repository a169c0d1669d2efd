#pragma once

// The commands and events that only pages use.
namespace LQPontelAdapter {

void setUp(); // once, after the router and before the first page

} // namespace LQPontelAdapter
