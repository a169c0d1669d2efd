/*
 * Writes a record's properties as indented text, one "name = value;" per line. describe calls
 * lineOf for each field; lineOf expands short keys and puts words for the numbers of certain
 * fields, and leaves the rest to textOf. textOf and lineOf call each other for nested objects,
 * passing the level on for the indentation.
 */
#include "RecordText.h"

#include "PlinthAppConfig.h"

using namespace Qt::StringLiterals;

namespace {

QString indent(int level) {
    return QString(qsizetype(level) * 4, u' ');
}

// Documents shorten the names of what they repeat for each app.
QString nameOf(const QString& key) {
    // A key that isn't in this table is shown as it is.
    static const QHash<QString, QString> names{{u"v"_s, u"version"_s}, {u"i"_s, u"type"_s},
                                               {u"s"_s, u"seq"_s},     {u"t"_s, u"publishTime"_s},
                                               {u"f"_s, u"flag"_s},    {u"z"_s, u"zipPrefix"_s}};
    return names.value(key, key);
}

QString flagText(quint64 flag) {
    // The flag is put into a temporary app so that PlinthAppConfig's own accessors take it apart.
    PlinthAppConfig app;
    app.flag = flag;
    static const QHash<quint64, QString> types{{PlinthAppConfig::PackageApp, u"PackageApp"_s},
                                               {PlinthAppConfig::Plinth1, u"Plinth 1.0"_s},
                                               {PlinthAppConfig::Plinth2, u"Plinth 2.0"_s},
                                               {PlinthAppConfig::MiniApp, u"MiniApp"_s}};
    static const QHash<quint64, QString> updates{{PlinthAppConfig::Passive, u"Passive"_s},
                                                 {PlinthAppConfig::Force, u"Force"_s},
                                                 {PlinthAppConfig::Online, u"Online"_s}};
    static const QHash<quint64, QString> states{{0, u"Normal"_s},
                                                {PlinthAppConfig::deletedFlag, u"Deleted"_s}};
    // An unknown type appears as its number, while an unknown update type or state leaves an empty
    // word between the bars. 0xC000 has neither of the bits in 0x3000, so its state is Normal, and
    // the loop below adds both 2G and 3G.
    QStringList words{QString::number(app.priority()), types.value(app.type(), QString::number(app.type())),
                      updates.value(app.updateType()), states.value(flag & 0x3000)};
    for (const auto& [bit, word] : {std::pair(0x4000U, u"2G"_s), {0x8000U, u"3G"_s}})
        if (flag & bit)
            words << word;
    if (app.encryptionType() == PlinthAppConfig::encryptedA)
        words << u"Encrypted-A"_s;
    return u"%1 [%2]"_s.arg(flag).arg(words.join(u'|'));
}

// Null: the value speaks for itself.
QString wordFor(const QString& name, qint64 value) {
    if (name == "type"_L1)
        return value == 0 ? u"Incremental"_s : value == -1 ? u"Full"_s : u"Unknown"_s;
    if (name == "env"_L1)
        return value == 0 ? u"pre"_s : value == 1 ? u"daily"_s : u"release"_s;
    if (name == "status"_L1)
        return value == 0 ? u"Normal"_s : value == -1 ? u"Ignore"_s : u"Error"_s;
    if (name == "isOptional"_L1)
        return value ? u"YES"_s : u"NO"_s;
    // The cast gives back a flag that toValue had to store as a signed number. A null result, as
    // opposed to an empty text, tells lineOf to print the value itself.
    return name == "flag"_L1 ? flagText(quint64(value)) : QString();
}

QString textOf(const QJsonValue& value, qsizetype maxLength, int level);

QString lineOf(const QString& key, const QJsonValue& value, qsizetype maxLength, int level) {
    const QString name = nameOf(key);
    // Looked up by the expanded name, so that "f" is explained like "flag". Flags of type bool
    // arrive here as numbers too, because toValue writes them as 0 and 1.
    const QString word = value.isDouble() ? wordFor(name, value.toInteger()) : QString();
    return indent(level) + name + u" = "_s + (word.isNull() ? textOf(value, maxLength, level) : word) +
           u";\n"_s;
}

QString textOf(const QJsonValue& value, qsizetype maxLength, int level) {
    QString text;
    if (value.isArray()) {
        // Elements have no key, so numbers directly in a list stay plain numbers.
        for (const QJsonValue element : value.toArray())
            text += indent(level + 1) + textOf(element, maxLength, level + 1) + u";\n"_s;
        return u"(\n"_s + text + indent(level) + u')';
    }
    if (value.isObject()) {
        const QJsonObject map = value.toObject();
        for (auto entry = map.begin(); entry != map.end(); ++entry)
            text += lineOf(entry.key(), entry.value(), maxLength, level + 1);
        return u"{\n"_s + text + indent(level) + u'}';
    }
    // Properties whose getter gives undefined, such as empty texts and lists, still get a line and
    // show as <nil>.
    text = value.isUndefined() ? u"<nil>"_s : value.toVariant().toString();
    // With a limit of 60, a text of 60 characters stays whole; one of 61 keeps its first 59 and
    // gets three dots, 62 in all.
    return text.size() > maxLength ? text.left(maxLength - 1) + u"..."_s : text;
}

} // namespace

QString RecordText::describe(const char* className, const void* address, const Fields& fields,
                             qsizetype maxLength) {
    QString text = u"<%1 0x%2>{\n"_s.arg(QLatin1String(className)).arg(quintptr(address), 0, 16);
    for (const auto& [key, value] : fields)
        text += lineOf(QLatin1String(key), value, maxLength, 1);
    return text + u'}';
}
