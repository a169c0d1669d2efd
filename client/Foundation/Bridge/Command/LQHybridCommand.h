#pragma once

#include "Shell/Command/LQCommandExecutor.h"

class PontelWebView;

// A command that answers into the page that sent it.
//
// A page runs one by navigating to its URL, as a rule with a "ticket" of its
// choice, and is answered by a call of
// window.LqHybrid._handleSuccessMessageFromNative(header, body) or
// _handleErrorMessageFromNative(header, body). The header holds "code" (200;
// for failures the command's own, or 500) and the ticket.
class LQHybridCommand : public LQCommand {
public:
    // Within the router's call. The answer may come later; the view may be gone by then.
    virtual void exec(PontelWebView& view, const QVariantMap& param) = 0;
};

class LQBaseHybridCommand : public LQHybridCommand {
protected:
    // From any thread, to a view that may be gone; the page hears of it on a
    // later turn of the event loop, unless another one has taken its place.
    class Reply {
    public:
        Reply(const PontelWebView& view, const QVariantMap& param, QVariantMap header);
        // A map or a list; anything else arrives as {}.
        void responseSuccess(const QVariant& body = {}) const;
        void responseFail(const QVariant& body = {}) const;

    private:
        void send(const QString& function, const QVariantMap& header, const QVariant& body) const;
        QString view_;
        int document_;
        QVariantMap header_;
    };

    // With the number that the ticket begins with: 0 when there is none.
    static Reply numberedReply(const PontelWebView& view, const QVariantMap& param);
};

// Refuses to work without a ticket, which comes back as it was.
class LQTicketHybridCommand : public LQBaseHybridCommand {
public:
    void exec(PontelWebView& view, const QVariantMap& param) final;

protected:
    using Answer = std::function<void(const QVariant& body)>;
    // Calls one of the two, once, on any thread.
    virtual void invoke(const QVariantMap& param, Answer success, Answer failure) = 0;
};

// Finds the page that sent a command by "_webViewId". Without it, or when the
// page has gone, nothing runs. "_document" is the number of the view's document
// that asked.
class LQHybridCommandExecutor : public LQTypicalCommandExecutor {
public:
    bool conformsToCommand(const LQCommand& provider) const override;
    void exec(LQCommand& provider, const QVariantMap& param) override;

    static void registerWebView(PontelWebView& view);
    static PontelWebView* lookupWebView(const QString& uuid); // null when gone
};
