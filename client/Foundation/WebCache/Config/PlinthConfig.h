#pragma once

#include "QZVProperty.h"

#include <vector>

inline const QString PlinthConfigDefaultVersion = QStringLiteral("0"); // none

// The head of every configuration document.
struct PlinthConfig {
    enum Type : qint64 { Full = -1, Incremental = 0 };

    QString version = PlinthConfigDefaultVersion;
    qint64 type = Incremental;
    quint64 env = 0;
    QString locale;
    double lastFullUpdate = 0; // seconds since 1970

    void setVersion(const QJsonValue& value);
    void setType(qint64 value); // a full one is new now, unless it already has a time

protected:
    // For a record's list, behind its own properties.
    template <class Record>
    static std::vector<QZVProperty<Record>> with(std::vector<QZVProperty<Record>> own) {
        using namespace QZVSerializable;
        constexpr auto setVersionOf = [](Record& record, const QJsonValue& value) {
            record.setVersion(value);
        };
        constexpr auto setTypeOf = [](Record& record, const QJsonValue& value) {
            record.setType(value.toInteger(Incremental));
        };
        constexpr auto setEnvOf = [](Record& record, const QJsonValue& value) {
            read(record.env, value);
            record.env = std::min<quint64>(record.env, 2);
        };
        own.insert(own.end(), {property<Record, &Record::version, setVersionOf>("v"),
                               property<Record, &Record::type, setTypeOf>("i"),
                               property<Record, &Record::env, setEnvOf>("env"),
                               property<Record, &Record::locale>("locale"),
                               property<Record, &Record::lastFullUpdate>("lastFullUpdate")});
        return own;
    }
};

// A document that doesn't say otherwise is a full one.
template <class Record>
Record configFromDictionary(const QJsonObject& document, Record record) {
    QZVSerializable::fill(record, document);
    if (!document.contains(QLatin1String("i")))
        record.setType(PlinthConfig::Full);
    return record;
}
