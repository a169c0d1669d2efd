#pragma once

#include "QZVProperty.h"

// Records in words, for messages to developers.
namespace RecordText {

using Fields = std::vector<std::pair<const char*, QJsonValue>>; // by their keys in documents

// Texts longer than `maxLength` are cut, lists aren't.
QString describe(const char* className, const void* address, const Fields& fields, qsizetype maxLength = 60);

template <class Record>
QString describe(const char* className, const Record& record) {
    Fields fields;
    for (const QZVProperty<Record>& property : Record::properties())
        fields.emplace_back(property.name, property.get(record));
    return describe(className, &record, fields);
}

} // namespace RecordText
