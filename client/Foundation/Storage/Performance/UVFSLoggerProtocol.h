#pragma once

#include <QStringList>
#include <QVariantMap>

// Receives what the storage measures and which operations fail; see
// UVFSAdapterManager. Calls come on the thread that uses the storage, and hold it
// up. They must not use the storage themselves.
class UVFSLoggerProtocol {
public:
    virtual ~UVFSLoggerProtocol() = default;

    // Once for each monitor point, before its first values.
    virtual void registerWithModule(const QString& /*module*/, const QString& /*monitorPoint*/,
                                    const QStringList& /*measures*/, const QStringList& /*dimensions*/) {}
    virtual void commitWithModule(const QString& /*module*/, const QString& /*monitorPoint*/,
                                  const QVariantMap& /*dimensions*/, const QVariantMap& /*measures*/) {}
    virtual void commitSuccessWithPage(const QString& /*page*/, const QString& /*monitorPoint*/,
                                       const QString& /*argument*/) {}
    virtual void commitFailWithPage(const QString& /*page*/, const QString& /*monitorPoint*/,
                                    const QString& /*errorCode*/, const QString& /*errorMessage*/,
                                    const QString& /*argument*/) {}
};
