#pragma once

#include "LQHybridCommand.h"

class LQSongFavoriteCommand : public LQTicketHybridCommand { // ids (one), quiet
    void invoke(const QVariantMap& param, Answer success, Answer failure) override;
};

class LQSongUnfavoriteCommand : public LQTicketHybridCommand { // ids
    void invoke(const QVariantMap& param, Answer success, Answer failure) override;
};

// Which of the songs are favourites; without ids, all that are.
class LQSongFavoriteIdsCommand : public LQTicketHybridCommand {
    void invoke(const QVariantMap& param, Answer success, Answer failure) override;
};

class LQUserHybridCommand : public LQTicketHybridCommand {
    void invoke(const QVariantMap& param, Answer success, Answer failure) override;
};

class LQNetworkHybridCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override;
};

// Only noted in the log.
class LQDownloadListCommand : public LQBaseHybridCommand { // data, pl_ticket
    void exec(PontelWebView& view, const QVariantMap& param) override;
};
