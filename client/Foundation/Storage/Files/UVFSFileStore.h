#pragma once

#include "Storage/Module/UVFSStore.h"

// One file an entry in the module's "files" or, for entries with an extend key,
// "level_files" folder. The file's name is the key in Base64, with "_" for "/";
// level files join both keys with "#". An entry that changes between plain and
// encrypted moves to a second name, with "~" behind, or back: its row in the index
// then fits its file at every moment.
class UVFSFileStore : public UVFSStore {
public:
    enum Kind { Files, LevelFiles };
    UVFSFileStore(const QString& module, Kind kind);

    std::optional<QByteArray> dataForKey(const UVFSKey& key, std::optional<LQError>& error) override;
    std::optional<LQError> setData(const QByteArray& data, const UVFSKey& key, quint64 options) override;
    bool containsDataForKey(const UVFSKey& key) override; // also forgets an entry whose file is gone
    bool removeDataForKey(const UVFSKey& key) override;
    bool removeAllData() override;

protected:
    bool hasFolder() const override;

private:
    struct Entry {
        QString fileName;
        bool isEncrypted;
        QString digest;
    };
    std::optional<Entry> entry(const UVFSKey& key, std::optional<LQError>& error);
    QString fileName(const UVFSKey& key) const; // the first one
    QString pathOf(const QString& fileName) const;

    const Kind kind_;
    const QString folder_; // null for a module without one
};
