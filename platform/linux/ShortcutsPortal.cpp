#include "ShortcutsPortal.h"

#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QDBusPendingCall>
#include <QDBusServiceWatcher>
#include <QKeySequence>
#include <QSet>
#include <QTimer>
#include <QVariantMap>

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace platform {

struct PortalShortcut {
    QString id;
    QVariantMap properties;
};

QDBusArgument& operator<<(QDBusArgument& argument, const PortalShortcut& shortcut) {
    argument.beginStructure();
    argument << shortcut.id << shortcut.properties;
    argument.endStructure();
    return argument;
}

const QDBusArgument& operator>>(const QDBusArgument& argument, PortalShortcut& shortcut) {
    argument.beginStructure();
    argument >> shortcut.id >> shortcut.properties;
    argument.endStructure();
    return argument;
}

namespace {

const QString service = u"org.freedesktop.portal.Desktop"_s;
const QString portalPath = u"/org/freedesktop/portal/desktop"_s;
const QString shortcutsInterface = u"org.freedesktop.portal.GlobalShortcuts"_s;

const QString sessionName = u"Pelora"_s, beginning = u"beginning"_s, listing = u"listing"_s;

// ms, after which a key counts as let go: GNOME doesn't tell when Ctrl or Super is let go first.
// A held key is told again and again, on Plasma from 600 ms on, or 680 on a busy machine.
constexpr int longestSilence = 800;

// When a portal dies, no other program may need one for hours: this client starts the next. Not at
// once, since at a log-out it ends, too; nor for ever, when no key comes.
constexpr auto restartPause = 2s;
constexpr int mostRestarts = 3;

// "CTRL+LOGO+Right", with the key's name as keyboards have it.
QString triggerOf(QKeyCombination keys) {
    QString text;
    for (const auto& [modifier, name] : {std::pair(Qt::ControlModifier, "CTRL+"_L1),
                                         {Qt::AltModifier, "ALT+"_L1},
                                         {Qt::ShiftModifier, "SHIFT+"_L1},
                                         {Qt::MetaModifier, "LOGO+"_L1}})
        if (keys.keyboardModifiers() & modifier)
            text += name;
    static const QHash<Qt::Key, QString> names{
        {Qt::Key_Space, u"space"_s},
        {Qt::Key_QuoteLeft, u"grave"_s},
        {Qt::Key_Minus, u"minus"_s},
        {Qt::Key_Equal, u"equal"_s},
        {Qt::Key_BracketLeft, u"bracketleft"_s},
        {Qt::Key_BracketRight, u"bracketright"_s},
        {Qt::Key_Backslash, u"backslash"_s},
        {Qt::Key_Semicolon, u"semicolon"_s},
        {Qt::Key_Apostrophe, u"apostrophe"_s},
        {Qt::Key_Comma, u"comma"_s},
        {Qt::Key_Period, u"period"_s},
        {Qt::Key_Slash, u"slash"_s},
        {Qt::Key_Backspace, u"BackSpace"_s},
        {Qt::Key_Return, u"Return"_s},
    };
    const QString name = QKeySequence(keys.key()).toString(QKeySequence::PortableText);
    return text + names.value(keys.key(), name.size() == 1 ? name.toLower() : name);
}

// One session for all keys. The portal takes a session's keys only once, so each change of them
// begins a new one. Plasma keeps the keys under the session's name: that is always the same, and
// the next session has to wait until the last has ended.
class Portal : public QObject {
    Q_OBJECT
public:
    struct Key {
        QString trigger, purpose;
        std::function<void()> released;
        std::function<std::unique_ptr<GlobalHotKey>()> otherwise;
        std::unique_ptr<GlobalHotKey> instead = {}; // where the portal refuses, or there is none
    };

    static Portal& shared() {
        static auto* const portal = new Portal(qApp);
        return *portal;
    }

    explicit Portal(QObject* parent) : QObject(parent) {
        qDBusRegisterMetaType<PortalShortcut>();
        qDBusRegisterMetaType<QList<PortalShortcut>>();
        bus_.connect(service, portalPath, shortcutsInterface, u"Activated"_s, this,
                     SLOT(activated(QDBusMessage)));
        bus_.connect(service, portalPath, shortcutsInterface, u"Deactivated"_s, this,
                     SLOT(deactivated(QDBusMessage)));
        // Answers come as signals of objects whose paths are known beforehand.
        const QString request = u"org.freedesktop.portal.Request"_s;
        bus_.connect(service, ownPath("request"_L1, beginning), request, u"Response"_s, this,
                     SLOT(sessionBegun(QDBusMessage)));
        bus_.connect(service, ownPath("request"_L1, listing), request, u"Response"_s, this,
                     SLOT(keysListed(uint, QVariantMap)));
        silence_.setSingleShot(true);
        silence_.setTimerType(Qt::PreciseTimer);
        silence_.setInterval(longestSilence);
        connect(&silence_, &QTimer::timeout, this, &Portal::release);
        life_.addWatchedService(u"org.freedesktop.impl.portal.desktop*"_s); // the desktop's own part
        connect(&life_, &QDBusServiceWatcher::serviceOwnerChanged, this, &Portal::ownerChanged);
    }

    const Key* add(Key key) {
        const bool isTaken =
            std::ranges::any_of(keys_, [&](const auto& one) { return one->trigger == key.trigger; });
        if (isTaken)
            return nullptr;
        keys_.push_back(std::make_unique<Key>(std::move(key)));
        change();
        return keys_.back().get();
    }

    void remove(const Key* key) {
        std::erase_if(keys_, [&](const auto& one) { return one.get() == key; });
        change();
    }

private slots:
    void beginSession() {
        if (!std::exchange(isChanged_, false))
            return; // it was begun for a portal that has gone, and again for this one
        if (keys_.empty())
            return finish();
        auto call = callOf(u"CreateSession"_s);
        call << QVariantMap{{u"handle_token"_s, beginning},
                            {u"session_handle_token"_s, sessionName},
                            {u"shortcuts"_s, QVariant::fromValue(shortcuts())}}; // Plasma 5 takes them here
        bus_.callWithCallback(call, this, nullptr, SLOT(refuse()));
    }

    // This desktop hands out no keys, or not yet: the next portal is asked again.
    void refuse() {
        isBusy_ = false;
        isChanged_ = true;
        for (const auto& key : keys_)
            if (!key->instead)
                key->instead = key->otherwise();
    }

    void sessionBegun(const QDBusMessage& answer) {
        if (answer.arguments().value(0).toUInt() != 0) {
            // Plasma still has the session of a portal that died, and ends it only now: once more.
            wasRefused_ = !wasRefused_;
            if (!wasRefused_)
                return refuse();
            isChanged_ = true;
            return finish();
        }
        wasRefused_ = false;
        for (const auto& key : keys_)
            key->instead.reset();
        auto call = callOf(u"ListShortcuts"_s, answer.service()); // there may be another portal by now
        call << QVariant::fromValue(QDBusObjectPath(session_)) << QVariantMap{{u"handle_token"_s, listing}};
        bus_.callWithCallback(call, this, nullptr, SLOT(refuse())); // it may have died of the question
    }

    // Plasma opens its settings whenever keys are bound, also those that it has already.
    void keysListed(uint /*response*/, const QVariantMap& results) {
        QSet<QString> known, wanted;
        for (const auto& shortcut : qdbus_cast<QList<PortalShortcut>>(results[u"shortcuts"_s]))
            known << shortcut.id;
        for (const auto& key : keys_)
            wanted << key->trigger;
        if (!isChanged_ && known != wanted) {
            auto call = callOf(u"BindShortcuts"_s);
            call << QVariant::fromValue(QDBusObjectPath(session_)) << QVariant::fromValue(shortcuts())
                 << QString() << QVariantMap();
            bus_.asyncCall(call);
        }
        finish();
    }

    void finish() {
        isBusy_ = false;
        renewSession();
    }

    void activated(const QDBusMessage& message) {
        const QString trigger = triggerIn(message);
        if (trigger.isEmpty())
            return;
        if (trigger != held_)
            release();
        held_ = trigger;
        restarts_ = 0;
        silence_.start();
    }

    void deactivated(const QDBusMessage& message) {
        if (triggerIn(message) == held_)
            release();
    }

private:
    static QDBusMessage callOf(const QString& method, const QString& portal = service) {
        return QDBusMessage::createMethodCall(portal, portalPath, shortcutsInterface, method);
    }

    QString ownPath(QLatin1StringView kind, const QString& name) const {
        return portalPath + u'/' + kind + u'/' + bus_.baseService().mid(1).replace(u'.', u'_') + u'/' + name;
    }

    QList<PortalShortcut> shortcuts() const {
        QList<PortalShortcut> shortcuts;
        for (const auto& key : keys_)
            shortcuts << PortalShortcut{
                key->trigger, {{u"description"_s, key->purpose}, {u"preferred_trigger"_s, key->trigger}}};
        return shortcuts;
    }

    // Empty: the keys of another session, which some portals tell everybody about.
    QString triggerIn(const QDBusMessage& message) const {
        const auto arguments = message.arguments();
        const bool isOwn = arguments.size() >= 2 && arguments[0].value<QDBusObjectPath>().path() == session_;
        return isOwn ? arguments[1].toString() : QString();
    }

    void release() {
        silence_.stop();
        const QString trigger = std::exchange(held_, {});
        const auto key = std::ranges::find(keys_, trigger, [](const auto& one) { return one->trigger; });
        if (key != keys_.end()) {
            const auto released = (*key)->released; // a hot key may end itself
            released();
        }
    }

    void change() {
        isChanged_ = true;
        // When the changes of this moment are over.
        QMetaObject::invokeMethod(this, &Portal::renewSession, Qt::QueuedConnection);
    }

    // With a portal go its sessions, and the answers that it still owes. Those of the desktop's part
    // the portal gives in its place.
    void ownerChanged(const QString& name, const QString& last, const QString& next) {
        if (!last.isEmpty() && (name == service || !isBusy_)) {
            const bool hadKeys = !isBusy_ && !isChanged_ && !keys_.empty();
            if (hadKeys && restarts_++ < mostRestarts)
                QTimer::singleShot(restartPause, this, &Portal::renewSession);
            isBusy_ = false;
            isChanged_ = true;
        }
        if (!next.isEmpty())
            renewSession();
    }

    void renewSession() {
        if (!isChanged_ || std::exchange(isBusy_, true))
            return;
        const auto call = QDBusMessage::createMethodCall(service, session_,
                                                         u"org.freedesktop.portal.Session"_s, u"Close"_s);
        bus_.callWithCallback(call, this, SLOT(beginSession()), SLOT(beginSession())); // if there was one
    }

    QDBusConnection bus_ = QDBusConnection::sessionBus();
    QDBusServiceWatcher life_{service, bus_};
    const QString session_ = ownPath("session"_L1, sessionName);
    std::vector<std::unique_ptr<Key>> keys_;
    bool isChanged_ = false, isBusy_ = false, wasRefused_ = false;
    int restarts_ = 0; // since a key came
    QString held_;
    QTimer silence_;
};

class AskedKey : public GlobalHotKey {
public:
    AskedKey(Portal& portal, const Portal::Key* key) : portal_(portal), key_(key) {}
    ~AskedKey() override { portal_.remove(key_); }

private:
    Portal& portal_;
    const Portal::Key* const key_;
};

} // namespace

std::unique_ptr<GlobalHotKey> askForGlobalHotKey(QKeyCombination keys, const QString& purpose,
                                                 std::function<void()> released,
                                                 std::function<std::unique_ptr<GlobalHotKey>()> otherwise) {
    auto& portal = Portal::shared();
    const auto* const key = portal.add({triggerOf(keys), purpose, std::move(released), std::move(otherwise)});
    return key ? std::make_unique<AskedKey>(portal, key) : nullptr;
}

} // namespace platform

#include "ShortcutsPortal.moc"
