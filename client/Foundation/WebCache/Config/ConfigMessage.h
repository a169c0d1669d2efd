#pragma once

#include "ConfigRequest.h"

#include <QMap>

// Why the configuration is brought up to date.
enum class UpdateTrigger { User, Active, Timer, Message };

// The newest versions that somebody announced.
using AnnouncedVersions = QMap<ConfigKind, QString>;

AnnouncedVersions versionsOfEntry(const QJsonObject& entry);

// Of a push message: the first item that is for this version of the application.
AnnouncedVersions versionsOfMessage(const QByteArray& message, const QString& appVersion);
