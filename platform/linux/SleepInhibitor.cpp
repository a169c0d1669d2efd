#include "platform/SleepInhibitor.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace platform {

SleepInhibitor::SleepInhibitor(const QString& reason, QObject* parent) : QObject(parent), reason_(reason) {}

void SleepInhibitor::preventSleep() {
    wanted_ = true;
    settle();
}

void SleepInhibitor::allowSleep() {
    wanted_ = false;
    settle();
}

// One request at a time, so that the desktop's answers can't cross.
void SleepInhibitor::settle() {
    if (waits_ || wanted_ == cookie_.has_value())
        return;
    const bool prevents = wanted_;
    const QString service = u"org.freedesktop.ScreenSaver"_s;
    auto call = QDBusMessage::createMethodCall(service, u"/org/freedesktop/ScreenSaver"_s, service,
                                               prevents ? u"Inhibit"_s : u"UnInhibit"_s);
    if (prevents)
        call << QGuiApplication::applicationDisplayName() << reason_;
    else
        call << *cookie_;
    waits_ = true;
    auto* const answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer, prevents] {
        answer->deleteLater();
        waits_ = false;
        const QDBusMessage reply = answer->reply();
        if (reply.type() != QDBusMessage::ReplyMessage) {
            emit refused(prevents ? u"prevent"_s : u"allow"_s);
            if (wanted_ == prevents)
                return; // the next call tries again
        } else if (prevents) {
            cookie_ = reply.arguments().value(0).toUInt();
        } else {
            cookie_.reset();
        }
        settle();
    });
}

} // namespace platform
