#pragma once

#include <QAccessible>

// What a view is to assistive tools, where its class doesn't say it. In its
// constructor: the tools ask once.
void LQSetAccessibleRole(QWidget* view, QAccessible::Role role);

// Has a view of the role AlertMessage read out now; its text is the view's accessible name.
void LQAnnounce(QWidget* view);
