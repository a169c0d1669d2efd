#include "PropertyList.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

using namespace Qt::StringLiterals;

namespace propertylist {
namespace {

constexpr int deepest = 32; // a damaged file must not exhaust the stack

// Reads the element that the reader stands at, to its end.
QVariant readValue(QXmlStreamReader& xml, int depth) {
    const QString type = xml.name().toString();
    if (depth > deepest) {
        xml.raiseError(u"nested too deeply"_s);
        return {};
    }
    if (type == u"dict") {
        QVariantMap map;
        while (xml.readNextStartElement()) {
            if (xml.name() != u"key") {
                xml.raiseError(u"a value without a key"_s);
                break;
            }
            const QString key = xml.readElementText();
            if (!xml.readNextStartElement()) {
                xml.raiseError(u"a key without a value"_s);
                break;
            }
            map.insert(key, readValue(xml, depth + 1));
        }
        return map;
    }
    if (type == u"array") {
        QVariantList list;
        while (xml.readNextStartElement())
            list.append(readValue(xml, depth + 1));
        return list;
    }
    const QString text = xml.readElementText();
    if (type == u"string")
        return text;
    if (type == u"real")
        return text.toDouble();
    if (type == u"integer")
        return text.toLongLong();
    if (type == u"true" || type == u"false")
        return type == u"true";
    if (type == u"data")
        return QByteArray::fromBase64(text.toLatin1());
    xml.raiseError(u"unknown type"_s);
    return {};
}

void writeValue(QXmlStreamWriter& xml, const QVariant& value);

void writeMap(QXmlStreamWriter& xml, const QVariantMap& map) {
    xml.writeStartElement(u"dict"_s);
    for (auto entry = map.cbegin(); entry != map.cend(); ++entry) {
        xml.writeTextElement(u"key"_s, entry.key());
        writeValue(xml, *entry);
    }
    xml.writeEndElement();
}

void writeValue(QXmlStreamWriter& xml, const QVariant& value) {
    switch (value.typeId()) {
    case QMetaType::QVariantMap:
        return writeMap(xml, value.toMap());
    case QMetaType::QVariantList:
        xml.writeStartElement(u"array"_s);
        for (const QVariant& element : value.toList())
            writeValue(xml, element);
        return xml.writeEndElement();
    case QMetaType::Bool:
        return xml.writeEmptyElement(value.toBool() ? u"true"_s : u"false"_s);
    case QMetaType::Int:
    case QMetaType::LongLong:
        return xml.writeTextElement(u"integer"_s, value.toString());
    case QMetaType::Double:
        return xml.writeTextElement(u"real"_s, QString::number(value.toDouble(), 'g', 17));
    case QMetaType::QByteArray:
        return xml.writeTextElement(u"data"_s, QString::fromLatin1(value.toByteArray().toBase64()));
    default:
        return xml.writeTextElement(u"string"_s, value.toString());
    }
}

} // namespace

std::optional<QVariantMap> read(const QByteArray& bytes) {
    QXmlStreamReader xml(bytes);
    if (!xml.readNextStartElement() || xml.name() != u"plist" || !xml.readNextStartElement())
        return std::nullopt;
    const QVariant root = readValue(xml, 0);
    if (xml.hasError() || root.typeId() != QMetaType::QVariantMap)
        return std::nullopt;
    return root.toMap();
}

QByteArray write(const QVariantMap& values) {
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeDTD(u"<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
                 "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">"_s);
    xml.writeStartElement(u"plist"_s);
    xml.writeAttribute(u"version"_s, u"1.0"_s);
    writeMap(xml, values);
    xml.writeEndDocument();
    return bytes;
}

} // namespace propertylist
