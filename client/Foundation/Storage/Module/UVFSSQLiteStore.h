#pragma once

#include "UVFSStore.h"

// Key and value in the module's databases. An encrypted value lives in the
// encrypted one, and its row in the plain one holds only the bookkeeping.
class UVFSSQLiteStore : public UVFSStore {
public:
    explicit UVFSSQLiteStore(const QString& module);

    std::optional<QByteArray> dataForKey(const UVFSKey& key, std::optional<LQError>& error) override;
    std::optional<LQError> setData(const QByteArray& data, const UVFSKey& key, quint64 options) override;
    void removeDataForKey(const UVFSKey& key) override;
    void removeAllData() override;

private:
    UlvoDB existingEncryptDatabase() const;
};
