#pragma once

#include "UVFSStore.h"

// Key and value in the module's databases. An encrypted value lives in the
// encrypted one, and its row in the plain one holds only the bookkeeping.
class UVFSSQLiteStore : public UVFSStore {
public:
    explicit UVFSSQLiteStore(const QString& module);

    std::optional<QByteArray> dataForKey(const UVFSKey& key, std::optional<LQError>& error) override;
    std::optional<LQError> setData(const QByteArray& data, const UVFSKey& key, quint64 options) override;
    bool removeDataForKey(const UVFSKey& key) override;
    bool removeAllData() override;
    bool together(quint64 options, const std::function<bool()>& writes) override;

private:
    UlvoDB existingEncryptDatabase() const;
    bool remove(const QString& sql, const QVariantList& arguments); // in both databases
};
