/*
 * Finds out how the bytes of a lyric file become text and what kind of lyric that text is. typeOf
 * unwraps the text and passes it to a scan over its characters, which stops as soon as enough
 * lines have settled the type. decoded works on its own and knows more character sets than typeOf.
 */
#include "LyricFile.h"

#include "LQLyricStringUtil.h"

#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace {

// Null when there is a fault in them.
QString decodedAs(QStringConverter::Encoding encoding, const QByteArray& bytes) {
    QStringDecoder decoder(encoding);
    const QString text = decoder.decode(bytes);
    return decoder.hasError() ? QString() : text;
}

bool isXml(const QString& text) {
    return text.contains("?xml"_L1);
}

bool hasPageMarker(const QString& text) {
    return text.contains("html"_L1) || text.contains("<head>"_L1) || text.contains("text/css"_L1) ||
           text.contains(u"<title>百度"_s);
}

} // namespace

QString LyricFile::decoded(const QByteArray& bytes) {
    // A byte order mark settles the encoding before any guessing.
    if (const auto marked = QStringConverter::encodingForData(bytes))
        return QStringDecoder(*marked).decode(bytes);
    // By the first letters that tell, so that a damaged one further on spoils only
    // itself. A letter cut off at the sample's end is no fault.
    const auto telling = std::ranges::find_if(bytes, [](char byte) { return uchar(byte) >= 0x80; });
    // Bytes below 0x80 mean the same in UTF-8 and GB18030, so a text without higher ones needs no
    // test.
    if (telling == bytes.end() ||
        !decodedAs(QStringConverter::Utf8, bytes.mid(telling - bytes.begin(), 4095)).isNull())
        return QString::fromUtf8(bytes);
    QStringDecoder chinese("GB18030");
    return chinese.isValid() ? QString(chinese.decode(bytes)) : QString();
}

bool LyricFile::isTrcFormat(QStringView text) {
    bool isOpen = false;
    bool hasMark = false;
    for (const QChar character : text) {
        if (character != u'<' && character != u'>')
            continue;
        // Equal means a "<" inside an open one or a ">" without its "<". "<300>Hel" passes, "a >
        // b" doesn't, and a text with neither sign fails at the end for want of a mark.
        if (isOpen == (character == u'<'))
            return false;
        isOpen = !isOpen;
        hasMark = true;
    }
    return hasMark && !isOpen;
}

LyricType LyricFile::getLrcTypeWithLrcString(const QString& text) {
    qsizetype delimiter = 0; // the latest part of a tag: [ : . ]
    qsizetype lineStart = 0;
    bool hasTags = false;
    int pageLines = 0;
    int timedLines = 0; // with a text, which may be timed by the word
    int trcLines = 0;

    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar character = text[i];
        const QChar before = text[delimiter];
        // Moves on only in the order of a tag, "[", ":", perhaps ".", then "]", and a new "["
        // starts over. In "[00:01.00][00:05.00]La" it ends on the second "]", so the words begin
        // after the last tag.
        if (character == u'[' || (character == u':' && before == u'[') ||
            (character == u'.' && before == u':') ||
            (character == u']' && (before == u':' || before == u'.')))
            delimiter = i;
        if (character != u'\n' && character != u'\r')
            continue;

        const bool isTagged = before == u']';
        const qsizetype start = isTagged ? delimiter + 1 : lineStart;
        const QString line = LQLyricStringUtil::unescapeHTMLOfContent(text.mid(start, i - start));
        lineStart = i + 1;
        // One line with an XML head is enough to refuse the text, while page markers have to turn
        // up in two lines.
        if (isXml(line) || (hasPageMarker(line) && ++pageLines == 2))
            return LyricTypeNone;
        if (!isTagged)
            continue;
        // Parked on the line break, or the "]" of this line would make the next one look tagged.
        delimiter = i;
        hasTags = true;
        if (line.isEmpty() || line == " "_L1)
            continue;
        // Tested before the count below, so up to three such lines also count among the seven that
        // settle on LyricTypeLrc. A short file with fewer than four of them is taken as timed by
        // the line.
        if (isTrcFormat(line) && ++trcLines == 4)
            return LyricTypeTrc;
        if (++timedLines == 7)
            return LyricTypeLrc;
    }
    return hasTags ? LyricTypeLrc : LyricTypeTxt;
}

LyricType LyricFile::typeOf(const QByteArray& bytes) {
    // Null for bytes that aren't UTF-8, which ends as LyricTypeNone below.
    QString text = decodedAs(QStringConverter::Utf8, bytes);
    // Some come wrapped.
    static const QString opening = u"<![CDATA["_s;
    if (const qsizetype start = text.indexOf(opening); start >= 0)
        text = text.mid(start + opening.size()).section(opening, 0, 0);
    // Without the closing mark indexOf gives -1, and left(-1) keeps the whole text.
    text = text.left(text.indexOf("]]>"_L1));
    return text.isEmpty() ? LyricTypeNone : getLrcTypeWithLrcString(text);
}
