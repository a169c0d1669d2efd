/*
 * Cuts a command URL into alias and parameters with plain text operations, at the first "#" and
 * then at the first "?", after escaping a text that holds characters no URL may have.
 */
#include "LQCommandURL.h"

#include "Base/Utils/LQURLUtils.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QString LQCommandURL::scheme() const {
    const auto end = alias.indexOf("://"_L1);
    return end < 0 ? QString() : alias.left(end);
}

std::optional<LQCommandURL> LQCommandURL::parse(const QString& text) {
    static const QRegularExpression allowed(u"^[A-Za-z0-9\\-._~!$&'()*+,;=:@/?%\\[\\]]*"
                                            "(#[A-Za-z0-9\\-._~!$&'()*+,;=:@/?%]*)?$"_s);
    if (text.trimmed().isEmpty() || text.startsWith("file:"_L1, Qt::CaseInsensitive))
        return {};
    LQCommandURL url;
    url.text = allowed.match(text).hasMatch()
                   ? text
                   : QString::fromLatin1(QUrl::toPercentEncoding(text, "!$&'()*+,;=:@/?"));
    const QString whole = url.text.section(u'#', 0, 0);
    url.alias = whole.section(u'?', 0, 0);
    url.parameters = LQURLUtils::parametersOfQuery(whole.section(u'?', 1));
    return url;
}

bool LQFlag(const QVariant& value) {
    if (value.typeId() != QMetaType::QString)
        return value.toBool();
    // "007" and "-1" mean yes, "0" and "0.5" no.
    static const QRegularExpression yes(u"^\\s*[+-]?0*[YyTt1-9]"_s);
    return yes.match(value.toString()).hasMatch();
}
