#pragma once

#include "LQHybridCommand.h"

// Lets the user choose a picture and puts it where the service keeps them.
// Answers {url}, or {reason}: "cancel", "wexo failed" or "yrb failed".
class LQUploadImageCommand : public LQTicketHybridCommand {
    void invoke(const QVariantMap& param, Answer success, Answer failure) override;
};
