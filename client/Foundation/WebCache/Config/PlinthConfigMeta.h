#pragma once

#include "PlinthConfig.h"
#include "WebCache/Files/QZVFile.h"

#include <atomic>
#include <memory>

// A value that many threads read while one replaces it. What a reader got stays
// as it is.
template <class T>
class Published {
public:
    explicit Published(T value) : value_(std::make_shared<const T>(std::move(value))) {}
    std::shared_ptr<const T> get() const { return value_.load(); }
    void set(T value) { value_.store(std::make_shared<const T>(std::move(value))); }

private:
    std::atomic<std::shared_ptr<const T>> value_;
};

// One kind of configuration: the record in force, and its file.
template <class Record>
class PlinthConfigMeta {
public:
    PlinthConfigMeta(const QZVFile& files, const QString& name, const Record& defaultConfig)
        : files_(files), name_(name), default_(defaultConfig), current_(defaultConfig) {
        if (const auto saved = files.readConfigFile(name))
            current_.set(configFromDictionary(*saved, default_));
    }

    std::shared_ptr<const Record> currentConfig() const { return current_.get(); }
    void updateConfig(const QJsonObject& document) {
        current_.set(configFromDictionary(document, default_));
        (void)files_.writeConfigFile(name_, QZVSerializable::toDictionary(*current_.get()));
    }
    void resetConfig() { current_.set(default_); } // the file stays

private:
    const QZVFile& files_;
    const QString name_;
    const Record default_;
    Published<Record> current_;
};

// The optional apps' kind has a version and nothing else.
struct PlinthCustomsConfig : PlinthConfig {
    static const std::vector<QZVProperty<PlinthCustomsConfig>>& properties() {
        static const auto list = with<PlinthCustomsConfig>({});
        return list;
    }
};
