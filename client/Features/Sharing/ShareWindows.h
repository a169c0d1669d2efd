#pragma once

#include "LQSharingService.h"

class QWidget;

// The modal windows of sharing; both return after closing.

// Null: closed without a choice.
const LQSharingService* pickSharingService();
void showQRCode(const QString& link, const QString& title, const QString& tips);
