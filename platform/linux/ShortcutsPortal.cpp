#include "ShortcutsPortal.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QDBusPendingCall>
#include <QKeySequence>
#include <QTimer>
#include <QVariantMap>

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;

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

constexpr int mostPatience = 1000; // ms, for a portal that has to be started first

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

// One session for all keys. The portal takes a session's keys only once, so each
// change of them begins a new session, when the changes of this moment are over.
class Portal : public QObject {
    Q_OBJECT
public:
    struct Key {
        QString trigger, purpose;
        std::function<void()> released;
    };

    static std::shared_ptr<Portal> shared() {
        static std::weak_ptr<Portal> last;
        auto portal = last.lock();
        if (!portal) {
            portal = std::make_shared<Portal>();
            last = portal;
        }
        return portal;
    }

    static bool isThere() {
        auto question = QDBusMessage::createMethodCall(service, portalPath,
                                                       u"org.freedesktop.DBus.Properties"_s, u"Get"_s);
        question << shortcutsInterface << u"version"_s;
        return QDBusConnection::sessionBus().call(question, QDBus::Block, mostPatience).type() ==
               QDBusMessage::ReplyMessage;
    }

    Portal() {
        qDBusRegisterMetaType<PortalShortcut>();
        qDBusRegisterMetaType<QList<PortalShortcut>>();
        bus_.connect(service, portalPath, shortcutsInterface, u"Deactivated"_s, this,
                     SLOT(deactivated(QDBusMessage)));
        changed_.setSingleShot(true);
        connect(&changed_, &QTimer::timeout, this, &Portal::beginSession);
    }
    ~Portal() override { endSession(); }

    const Key* add(Key key) {
        const bool isTaken =
            std::ranges::any_of(keys_, [&](const auto& one) { return one->trigger == key.trigger; });
        if (isTaken)
            return nullptr;
        keys_.push_back(std::make_unique<Key>(std::move(key)));
        changed_.start();
        return keys_.back().get();
    }

    void remove(const Key* key) {
        std::erase_if(keys_, [&](const auto& one) { return one.get() == key; });
        changed_.start();
    }

private slots:
    void sessionBegun(uint response, const QVariantMap& results) {
        if (response != 0)
            return;
        session_ = results[u"session_handle"_s].toString();
        QList<PortalShortcut> shortcuts;
        for (const auto& key : keys_)
            shortcuts << PortalShortcut{
                key->trigger, {{u"description"_s, key->purpose}, {u"preferred_trigger"_s, key->trigger}}};
        auto call =
            QDBusMessage::createMethodCall(service, portalPath, shortcutsInterface, u"BindShortcuts"_s);
        call << QVariant::fromValue(QDBusObjectPath(session_)) << QVariant::fromValue(shortcuts) << QString()
             << QVariantMap();
        bus_.asyncCall(call);
    }

    void deactivated(const QDBusMessage& message) {
        const auto arguments = message.arguments();
        if (arguments.size() < 2 || arguments[0].value<QDBusObjectPath>().path() != session_)
            return;
        const auto key = std::ranges::find_if(
            keys_, [id = arguments[1].toString()](const auto& one) { return one->trigger == id; });
        if (key != keys_.end()) {
            const auto alive = shared(); // a hot key may end itself
            const auto released = (*key)->released;
            released();
        }
    }

private:
    void endSession() {
        if (!session_.isEmpty())
            bus_.asyncCall(QDBusMessage::createMethodCall(service, session_,
                                                          u"org.freedesktop.portal.Session"_s, u"Close"_s));
        session_.clear();
    }

    void beginSession() {
        endSession();
        if (keys_.empty())
            return;
        // The answer comes as a signal of an object whose path is known beforehand.
        const QString token = u"pelora%1"_s.arg(++sessions_);
        const QString request =
            portalPath + "/request/"_L1 + bus_.baseService().mid(1).replace(u'.', u'_') + u'/' + token;
        const QString interface = u"org.freedesktop.portal.Request"_s;
        if (!request_.isEmpty())
            bus_.disconnect(service, request_, interface, u"Response"_s, this,
                            SLOT(sessionBegun(uint, QVariantMap)));
        request_ = request;
        bus_.connect(service, request_, interface, u"Response"_s, this,
                     SLOT(sessionBegun(uint, QVariantMap)));
        auto call =
            QDBusMessage::createMethodCall(service, portalPath, shortcutsInterface, u"CreateSession"_s);
        call << QVariantMap{{u"handle_token"_s, token}, {u"session_handle_token"_s, token}};
        bus_.asyncCall(call);
    }

    QDBusConnection bus_ = QDBusConnection::sessionBus();
    std::vector<std::unique_ptr<Key>> keys_;
    QTimer changed_;
    QString session_, request_;
    int sessions_ = 0;
};

class AskedKey : public GlobalHotKey {
public:
    AskedKey(std::shared_ptr<Portal> portal, const Portal::Key* key)
        : portal_(std::move(portal)), key_(key) {}
    ~AskedKey() override { portal_->remove(key_); }

private:
    const std::shared_ptr<Portal> portal_;
    const Portal::Key* const key_;
};

} // namespace

std::unique_ptr<GlobalHotKey> askForGlobalHotKey(QKeyCombination keys, const QString& purpose,
                                                 std::function<void()> released) {
    static const bool isThere = Portal::isThere();
    if (!isThere)
        return nullptr;
    auto portal = Portal::shared();
    const auto* const key = portal->add({triggerOf(keys), purpose, std::move(released)});
    return key ? std::make_unique<AskedKey>(std::move(portal), key) : nullptr;
}

} // namespace platform

#include "ShortcutsPortal.moc"
