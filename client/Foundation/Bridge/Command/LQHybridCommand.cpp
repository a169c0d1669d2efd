/*
 * Carries a page's command to its code and the answer back as a script call. The executor finds
 * the view by its id, and a Reply keeps that id and a document number instead of a pointer, so it
 * can be copied into callbacks that outlast the view. Sending looks the view up again on the main
 * thread.
 */
#include "LQHybridCommand.h"

#include "Base/Core/LQLogFactory.h"
#include "Base/Utils/LQStringUtils.h"
#include "Bridge/WebView/PontelWebView.h"
#include "PageJson.h"
#include "platform/MainThread.h"

#include <QHash>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

// A destroyed view leaves a null pointer here, which counts as not found until the next
// registration sweeps it out.
QHash<QString, QPointer<PontelWebView>>& webViews() {
    static QHash<QString, QPointer<PontelWebView>> views;
    return views;
}

} // namespace

// The document number in the parameters goes first: by now the view may show another document than
// the one that asked.
LQBaseHybridCommand::Reply::Reply(const PontelWebView& view, const QVariantMap& param, QVariantMap header)
    : view_(view.uuid()), document_(param.value(u"_document"_s, view.documentNumber()).toInt()),
      header_(std::move(header)) {}

void LQBaseHybridCommand::Reply::responseSuccess(const QVariant& body) const {
    QVariantMap header = header_;
    header[u"code"_s] = 200;
    send(u"_handleSuccessMessageFromNative"_s, header, body);
}

void LQBaseHybridCommand::Reply::responseFail(const QVariant& body) const {
    QVariantMap header = header_;
    // A number such as 404 stays; a missing code becomes 500. The text "404" does too: it can
    // convert to int, hence the second test.
    if (!header.value(u"code"_s).canConvert<int>() || header[u"code"_s].typeId() == QMetaType::QString)
        header[u"code"_s] = 500;
    send(u"_handleErrorMessageFromNative"_s, header, body);
}

void LQBaseHybridCommand::Reply::send(const QString& function, const QVariantMap& header,
                                      const QVariant& body) const {
    const QString script = u"window.LqHybrid."_s + function + u'(' +
                           PageJson::compact(header).value_or(u"{}"_s) + u',' +
                           PageJson::compact(body).value_or(u"{}"_s) + u')';
    LQLog(u"Pontel"_s, u"Hybrid Command Callback: "_s + script);
    platform::runOnMainThread([view = view_, document = document_, script] {
        // Both checks wait until the main thread runs this, as the view may go or load another
        // page after the answer was sent.
        PontelWebView* const sender = LQHybridCommandExecutor::lookupWebView(view);
        if (sender && sender->documentNumber() == document)
            sender->tellPage(script);
    });
}

LQBaseHybridCommand::Reply LQBaseHybridCommand::numberedReply(const PontelWebView& view,
                                                              const QVariantMap& param) {
    // "12abc" gives 12. Text without a number in front, or one too large for 64 bits, gives 0.
    const QString ticket = LQStringUtils::leadingNumberText(param.value(u"ticket"_s).toString());
    return {view, param, {{u"ticket"_s, ticket.toLongLong()}}};
}

void LQTicketHybridCommand::exec(PontelWebView& view, const QVariantMap& param) {
    const QVariant ticket = param.value(u"ticket"_s);
    // Only a missing ticket is refused; an empty one passes and comes back empty.
    if (!ticket.isValid())
        return Reply(view, param, {}).responseFail(QVariantMap{{u"error"_s, u"Required ticket!"_s}});
    const Reply reply(view, param, {{u"ticket"_s, ticket}});
    // Each callback holds its own copy of the reply, so invoke() may return long before one is
    // called.
    invoke(
        param, [reply](const QVariant& body) { reply.responseSuccess(body); },
        [reply](const QVariant& body) { reply.responseFail(body); });
}

bool LQHybridCommandExecutor::conformsToCommand(const LQCommand& provider) const {
    // exec() casts without a check and relies on this test having accepted the command.
    return dynamic_cast<const LQHybridCommand*>(&provider);
}

void LQHybridCommandExecutor::exec(LQCommand& provider, const QVariantMap& param) {
    if (PontelWebView* const view = lookupWebView(param.value(u"_webViewId"_s).toString()))
        static_cast<LQHybridCommand&>(provider).exec(*view, param);
}

void LQHybridCommandExecutor::registerWebView(PontelWebView& view) {
    // The table has no other clean-up, so without this it would grow with every view ever opened.
    webViews().removeIf([](const auto& entry) { return entry.value().isNull(); });
    webViews().insert(view.uuid(), &view);
}

PontelWebView* LQHybridCommandExecutor::lookupWebView(const QString& uuid) {
    return webViews().value(uuid);
}
