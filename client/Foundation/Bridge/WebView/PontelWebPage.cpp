#include "PontelWebPage.h"

#include "Base/Core/LQLogFactory.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/HostedPages.h"
#include "Shell/LQCommandURL.h"
#include "Widgets/FilePanel/LQFilePanel.h"
#include "Widgets/Text/EditMenu.h"
#include "platform/MainThread.h"

#include <QFile>
#include <QStandardPaths>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

QString pageScript() {
    static const QString text = [] {
        QFile file(u":/bridge/PageScript.js"_s);
        return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    }();
    return text;
}

// Nobody else can announce a document, a click or a command with it.
const QString& documentMark() {
    static const QString mark = QUuid::createUuid().toString();
    return mark;
}

// Runs out of the page's reach, since it decides what the page may do: whose
// document it is, and which link the user himself clicked. It hears of a click
// before the page's own script does.
QString documentScript() {
    return u"console.log('%1page:' + location.href);"
           "window.navigation?.addEventListener('navigate', event => {"
           "if (event.isTrusted && event.userInitiated) console.log('%1click:' + event.destination.url);"
           "}, true);"
           // After a click on a button Space is the client's, as with its own buttons; Tab makes it
           // the page's. An element that is taken away doesn't say that it loses the keyboard.
           "let isOnButton = false;"
           "for (const change of ['focusin', 'focusout', 'keydown'])"
           "addEventListener(change, () => {"
           "const now = !!document.querySelector("
           "':is(button, summary, select, input, [role=button]):focus-visible');"
           "if (now !== isOnButton) console.log('%1button:' + (isOnButton = now));"
           "}, true)"_s.arg(documentMark());
}

bool isWeb(const QUrl& url) {
    return url.scheme() == "http"_L1 || url.scheme() == "https"_L1;
}

// QUrl writes hosts in small letters; commands are registered with capitals.
QString withRegisteredCase(const QUrl& url) {
    const QString text = QString::fromLatin1(url.toEncoded());
    const auto command = LQCommandURL::parse(text);
    const LQCommandEntity* const known =
        command ? LQCommandManager::sharedInstance().lookup(command->alias) : nullptr;
    if (!known)
        return text;
    for (const QString& alias : known->aliases) {
        if (alias.compare(command->alias, Qt::CaseInsensitive) == 0)
            return alias + text.mid(alias.size());
    }
    return text;
}

// Runs in every frame, likewise out of reach: a page that is being left may still speak when the
// next one has come, and would have its rights if it could hide where it is from.
//
// A command URL is no page to go to. Refused by the engine it would still end the parsing of a
// document that isn't complete yet; stopped here it does not, and its host keeps its capitals.
QString commandScript() {
    return u"window.navigation?.addEventListener('navigate', event => {"
           "const url = event.destination.url;"
           "if (/^(https?|about|blob|data|file):/i.test(url)) return;"
           "event.preventDefault();"
           "console.log('%1command:' + origin + ' ' + url);"
           "})"_s.arg(documentMark());
}

} // namespace

PontelWebPage::PontelWebPage(platform::WebEngine& engine, QWidget* parent)
    : page_(engine.makePage(*this, parent)) {}

void PontelWebPage::installScripts(platform::WebEngine& engine) {
    // The one that vouches for a click comes before the one that follows it: listeners run in that order.
    engine.setScript(
        {.name = u"pontel.document"_s, .source = documentScript(), .inPageWorld = false, .inFrames = false});
    engine.setScript({.name = u"pontel.command"_s, .source = commandScript(), .inPageWorld = false});
    engine.setScript({u"pontel.page"_s, pageScript()});
}

void PontelWebPage::setDocument(const QByteArray& data, const QString& type, const QUrl& url) {
    settingDocument_ = true;
    page_->setContent(data, type, url);
}

// There are no second windows: what wants one is asked about like a link.
void PontelWebPage::windowRequested(const QUrl& url, bool byUser) {
    if (byUser)
        clicked_ = QString::fromLatin1(url.toEncoded());
    if (mayNavigate(url, byUser ? LinkActivated : OtherNavigation, true))
        page_->load(url);
}

bool PontelWebPage::mayNavigate(const QUrl& url, Navigation kind, bool isMainFrame) {
    // A page can't go to such an address by itself, only back to one that was set.
    if (isMainFrame && url.scheme() == "data"_L1)
        return std::exchange(settingDocument_, false) || kind == Reload || kind == BackOrForward;
    if (!shouldStartLoad)
        return false;
    const QString text = QString::fromLatin1(url.toEncoded());
    const bool isUserClick = isMainFrame && std::exchange(clicked_, {}) == text;
    const bool load =
        shouldStartLoad({isWeb(url) ? text : withRegisteredCase(url), isMainFrame, kind, isUserClick}) &&
        isWeb(url);
    if (load)
        willLoad(url, isMainFrame);
    return load;
}

void PontelWebPage::willLoad(const QUrl& url, bool isMainFrame) {
    asked_ += isMainFrame;
    if (HostedPages::isTrusted(url))
        return;
    if (!isMainFrame) {
        mayHaveStayed_ = false; // its page would get its rights back with this frame in it
        return;
    }
    // A document in XML has frames, which may ask, before it is announced.
    mayHaveStayed_ |= HostedPages::isTrusted(documentUrl_);
    documentUrl_ = url;
}

void PontelWebPage::loadChanged(Loading state) {
    if (state != Started && mayHaveStayed_)
        askWhetherItStayed();
    emit loadingChanged(state);
}

// A link to another site may end in a download or in nothing. The document on show
// says so itself, and counts only while no other page is on its way.
void PontelWebPage::askWhetherItStayed() {
    page_->run(u"location.href"_s, [this, asked = asked_](const QVariant& address) {
        const QUrl url(address.toString());
        if (HostedPages::isTrusted(url) && mayHaveStayed_ && asked == asked_ && !page_->isLoading()) {
            mayHaveStayed_ = false;
            documentUrl_ = url;
        }
    });
}

void PontelWebPage::consoleMessage(const QString& message, int line, const QString& source) {
    static const QString page = documentMark() + u"page:"_s, click = documentMark() + u"click:"_s,
                         command = documentMark() + u"command:"_s, button = documentMark() + u"button:"_s;
    if (message.startsWith(page)) {
        documentUrl_ = QUrl(message.mid(page.size()));
        mayHaveStayed_ = isOnButton_ = false;
        clicked_.clear();
        emit documentChanged();
    } else if (message.startsWith(button)) {
        isOnButton_ = message.endsWith("true"_L1);
    } else if (message.startsWith(click)) {
        clicked_ = message.mid(click.size());
    } else if (message.startsWith(command) && shouldStartLoad) {
        const QUrl sender(message.mid(command.size()).section(u' ', 0, 0));
        if (HostedPages::isTrusted(documentUrl_) && !HostedPages::isTrusted(sender))
            return;
        const QString address = message.mid(command.size()).section(u' ', 1);
        const bool isUserClick = std::exchange(clicked_, {}) == address;
        shouldStartLoad({address, true, isUserClick ? LinkActivated : OtherNavigation, isUserClick});
    } else if (message == "pontel:style:"_L1) {
        emit styleRequested();
    } else {
        LQLog(u"Pontel"_s, u"%1:%2: %3"_s.arg(source, QString::number(line), message));
    }
}

void PontelWebPage::alertRequested(const QString& message) {
    LQLog(u"Default"_s, u"== web: %1"_s.arg(message));
}

QStringList PontelWebPage::chooseFiles() {
    return LQFilePanel{u"选择图片"_s,
                       QStandardPaths::writableLocation(QStandardPaths::PicturesLocation),
                       {u"jpeg"_s, u"jpg"_s, u"png"_s, u"gif"_s}}
        .choose();
}

void PontelWebPage::editMenuRequested(const platform::WebTextField& field, const QPoint& globalPosition) {
    EditMenu::exec(*page_, field, globalPosition);
}
