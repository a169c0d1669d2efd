#pragma once

#include "LQSharingItem.h"

#include <QList>

// Something is shared: "type" and "id" of the item, "service" the target's name
// and "title" what the listener knows it by.
inline const QString LQSharingServiceDidShareItemNotification =
    QStringLiteral("LQSharingServiceDidShareItemNotification");

// One place to share to. Main thread only.
class LQSharingService {
public:
    // Asks the service what to say about the object, and the listener where to.
    static void showPickerForItem(const QString& type, const QString& identifier);
    static const QList<LQSharingService>& all(); // as the picker offers them

    static void registerLQShell(); // "lqcommand://share/pick?type=song&id=..."

    QString name; // "com.pelora.share.QQ.post"
    QString title;
    QString icon;
    void (*action)(const LQSharingItem& item);

    void shareItem(const LQSharingItem& item) const;
};
