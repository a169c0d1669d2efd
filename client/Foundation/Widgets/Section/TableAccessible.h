#pragma once

class LQTableViewCell;

// How assistive tools see a table: a list of items that are named by their
// titles. Called by every table; only the first call does anything.
void installTableAccessible();

// The keyboard has come to this row.
void announceRow(LQTableViewCell* cell);
