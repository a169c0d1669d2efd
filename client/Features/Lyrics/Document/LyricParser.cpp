/*
 * Builds a lyric from the bytes of a file. parse settles the type, decodes the text and hands its
 * lines one by one to a LineParser, which reads tags, adds a sentence for each time and hangs
 * translations on the sentence before them. Durations need the sorted neighbours, so finish has to
 * follow the last line. The credits are a separate step, which takes a lyric that can still be
 * changed and puts them before its first sentence.
 */
#include "LyricParser.h"

#include "DateTimeUtils.h"
#include "LQLyricStringUtil.h"
#include "LyricFile.h"

#include <QFile>
#include <QRegularExpression>

#include <limits>

using namespace Qt::StringLiterals;
using LQLyricStringUtil::leadingNumber;
using LQLyricStringUtil::unescapeHTMLOfContent;

namespace {

constexpr auto translationMark = "[x-trans]"_L1;

bool isLetter(QChar character) {
    return (character >= u'a' && character <= u'z') || (character >= u'A' && character <= u'Z');
}

QString withoutTags(QString text) {
    static const QRegularExpression tag(u"\\[[^\\]]+\\]"_s);
    return text.remove(tag);
}

// Reads one file's lines into a lyric. Word timing and translations are the only
// things in which the timed formats differ.
class LineParser {
public:
    // Reads the type once, so lrcType has to be set before. The lyric is held by reference and
    // must outlive the parser.
    explicit LineParser(Lyric& lyric)
        : lyric_(lyric), isWordTimed_(isWordTimed(lyric.lrcType)),
          isTranslated_(isTranslated(lyric.lrcType)) {}

    void parseLine(const QString& line);
    void finish(); // once, after the last line

private:
    bool parseIDTag(QStringView tag);
    void parseSentences(const QList<qint64>& timeStamps, QStringView content);
    void parseWords(Sentence& sentence, const QString& content) const;
    void addTranslation(const QString& line);

    Lyric& lyric_;
    const bool isWordTimed_;
    const bool isTranslated_;
};

void LineParser::parseLine(const QString& line) {
    // Comes before the tags are read: "[x-trans]" has no colon and would be skipped as an unknown
    // tag, and its text would be lost for want of a time.
    if (isTranslated_ && line.contains(translationMark)) {
        addTranslation(line);
        return;
    }
    const QStringView text(line);
    QList<qint64> timeStamps; // that wait for their text
    qsizetype tagEnd = 0;
    for (qsizetype open = text.indexOf(u'['); open >= 0; open = text.indexOf(u'[', tagEnd)) {
        const qsizetype close = text.indexOf(u']', open + 2); // a tag has a content
        if (close < 0)
            break;
        // Words between two tags close the group of times before them. "[00:01]One[00:02]Two"
        // gives One at 1000 and Two at 2000, while "[00:01] [00:05]La" keeps both times for La.
        if (const QStringView between = text.mid(tagEnd, open - tagEnd).trimmed();
            !timeStamps.isEmpty() && !between.isEmpty()) {
            parseSentences(timeStamps, between);
            timeStamps.clear();
        }
        const QStringView tag = text.mid(open + 1, close - open - 1);
        // Both kinds of tag have a colon, so the key has to be looked at first; parseTimeTag would
        // take "ti:Song" for a time of 0.
        if (!parseIDTag(tag))
            if (const auto time = DateTimeUtils::parseTimeTag(tag))
                timeStamps.append(*time);
        tagEnd = close + 1;
    }
    parseSentences(timeStamps, text.mid(tagEnd).trimmed());
}

// Whether it was one, known or not. All others are times.
bool LineParser::parseIDTag(QStringView tag) {
    const qsizetype colon = tag.indexOf(u':');
    // Answers true so that the caller skips the tag: without a colon, or with nothing before it,
    // it can't be a time either.
    if (colon <= 0)
        return true;
    const QStringView key = tag.left(colon).trimmed();
    const QStringView value = tag.mid(colon + 1).trimmed();
    const auto is = [key](QLatin1StringView name) { return key.compare(name, Qt::CaseInsensitive) == 0; };

    LyricInfo& info = lyric_.info;
    // The pairs hold references, so the assignment in the loop writes straight into the lyric's
    // info.
    const std::pair<QLatin1StringView, QString&> texts[] = {
        {"ti"_L1, info.title},    {"ar"_L1, info.artist}, {"lr"_L1, info.lyricer}, {"co"_L1, info.composer},
        {"ag"_L1, info.arranger}, {"al"_L1, info.album},  {"by"_L1, info.author}};
    for (const auto& [name, text] : texts)
        if (is(name))
            text = value.toString();
    // Both offsets start out equal, so saveOffset reports no change until the listener moves the
    // lyric.
    if (is("offset"_L1))
        info.originalOffset = info.currentOffset = leadingNumber(value);
    // A negative length becomes 0, which stands for none, and Lyric::totalTime then estimates one.
    if (is("total"_L1))
        info.totalTime = std::max<qint64>(leadingNumber(value), 0);
    // The first letter decides: "00" in "[00:12.00]" isn't one, so the tag goes on to be read as a
    // time.
    return !key.isEmpty() && isLetter(key.front());
}

void LineParser::parseSentences(const QList<qint64>& timeStamps, QStringView content) {
    // Words without a time are dropped here, such as those of a line without tags.
    if (timeStamps.isEmpty())
        return;
    Sentence sentence;
    sentence.isWordTimed = isWordTimed_;
    const QString source = content.toString();
    if (isWordTimed_)
        parseWords(sentence, source);
    // Also reached by a word-timed line in which no piece has a time. It keeps its whole source as
    // text, and its progress then goes by the line's duration.
    if (sentence.regions.isEmpty())
        sentence.text = unescapeHTMLOfContent(source);
    if (isTranslated_ && !isWordTimed_)
        sentence.originalText = source;
    // A repeated line is written once with several times and becomes one sentence for each. They
    // stand in file order until finish sorts them.
    for (const qint64 timeStamp : timeStamps) {
        sentence.timeStamp = timeStamp;
        lyric_.sentences.append(sentence);
    }
}

// "<300>Hel<200>lo": 300 ms for the first piece, 200 for the second. What has no
// time, before the first mark or after "<0>", isn't part of the line.
void LineParser::parseWords(Sentence& sentence, const QString& content) const {
    static const QRegularExpression mark(u"<([0-9]+)>"_s);
    qint64 duration = 0;
    qsizetype start = 0;
    // Ends the piece that the previous mark began, so it has to run before duration and start move
    // on. In "<300>Hel<200>lo" the first call finds duration 0 and adds nothing, the second adds
    // "Hel" with 3 characters and 300 ms, and the one after the loop adds "lo" with 200.
    const auto endPiece = [&](qsizetype end) {
        if (duration <= 0)
            return;
        // Unescaped before it is counted, so that charsCount fits the text: "&amp;" is one
        // character.
        const QString piece = unescapeHTMLOfContent(content.mid(start, end - start));
        sentence.text += piece;
        sentence.regions.append({.charsCount = piece.size(), .duration = duration});
    };
    for (const QRegularExpressionMatch& match : mark.globalMatch(content)) {
        endPiece(match.capturedStart());
        // Capped, so that no file can give a piece a duration beyond 32 bits.
        duration = std::min<qint64>(leadingNumber(match.capturedView(1)), std::numeric_limits<qint32>::max());
        start = match.capturedEnd();
    }
    endPiece(content.size());
}

// Belongs to the sentence that was read last, which isn't always the latest in the song.
void LineParser::addTranslation(const QString& line) {
    if (lyric_.sentences.isEmpty())
        return;
    Sentence& sentence = lyric_.sentences.last();
    // Taken before the text changes below, with the line as it was read.
    sentence.originalText = sentence.text + line;
    // Some lines repeat the time before the mark; nobody wants to read that.
    const qsizetype mark = line.indexOf(translationMark);
    // The mark turns into the line feed at which FormattedLyric later splits the text. "Hello"
    // followed by "[00:12.00][x-trans]你好" becomes "Hello", a line feed and "你好". The regions
    // aren't extended and go on covering the sung words alone.
    sentence.text += withoutTags(line.left(mark)) +
                     unescapeHTMLOfContent(line.mid(mark).replace(translationMark, "\n"_L1));
}

void LineParser::finish() {
    QList<Sentence>& sentences = lyric_.sentences;
    // Has to come before the durations, which are the distances to the next sentence; repeated
    // lines have put later times among earlier ones. Stable, so sentences with the same time keep
    // the order of the file.
    std::stable_sort(sentences.begin(), sentences.end(),
                     [](const Sentence& a, const Sentence& b) { return a.timeStamp < b.timeStamp; });
    for (qsizetype i = 0; i + 1 < sentences.size(); ++i)
        sentences[i].setDuration(sentences[i + 1].timeStamp - sentences[i].timeStamp);
    if (sentences.isEmpty())
        return;
    // No sentence follows the last one, so its end comes from its words, or else from the song's
    // length: 180000 in all and a start at 176000 leave 4000. A length that ends before its start
    // is no use, and the default steps in.
    Sentence& last = sentences.last();
    const qint64 left = lyric_.totalTime() - last.timeStamp;
    last.setDuration(!last.regions.isEmpty() ? last.sungDuration()
                     : left >= 0             ? left
                                             : Sentence::defaultLastDuration);
}

} // namespace

LyricPtr LyricParser::parse(const QString& path, qint64 lrcType) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? parse(file.readAll(), lrcType) : nullptr;
}

LyricPtr LyricParser::parse(const QByteArray& bytes, qint64 lrcType) {
    // LyricTypeNone asks for a look into the bytes, which never finds a translated type; that
    // number has to come from the caller. An unknown number ends in null.
    const auto type = lyricTypeFrom(lrcType == LyricTypeNone ? LyricFile::typeOf(bytes) : lrcType);
    if (!type || *type == LyricTypeNone)
        return nullptr;
    auto lyric = std::make_shared<Lyric>();
    lyric->lrcType = *type;
    const QString text = LyricFile::decoded(bytes);
    lyric->allText = unescapeHTMLOfContent(text);
    // A plain text has no sentences, just allText, and so is spared the least number of them asked
    // for at the end.
    if (*type == LyricTypeTxt)
        return lyric;

    LineParser parser(*lyric);
    static const QRegularExpression lineEnd(u"[\\r\\n]+"_s);
    // Splits the text as it was decoded, not allText: a bracket written as "&#91;" or "&#60;"
    // belongs to the words and would be read as a tag or a mark once unescaped.
    for (const QStringView line : QStringView(text).split(lineEnd))
        if (const QStringView trimmed = line.trimmed(); !trimmed.isEmpty())
            parser.parseLine(trimmed.toString());
    parser.finish();
    // Counts sentences, not lines, so a line with four times is enough. Three or fewer are
    // refused.
    return lyric->sentences.size() > 3 ? lyric : nullptr;
}

void LyricParser::addLyricHeader(Lyric& lyric) {
    if (lyric.sentences.isEmpty())
        return;
    QStringList credits;
    const auto add = [&credits](const QString& form, const QString& name) {
        if (!name.isEmpty())
            credits.append(form.arg(name));
    };
    add(u"%1"_s, lyric.info.title);
    add(u"演唱者: %1"_s, lyric.info.artist);
    add(u"作词人: %1"_s, lyric.info.lyricer);
    add(u"作曲人: %1"_s, lyric.info.composer);
    add(u"编曲人: %1"_s, lyric.info.arranger);
    if (credits.isEmpty())
        return;

    // A reference into the list, which the inserts below may invalidate, so the duration is worked
    // out before them.
    qint64& first = lyric.sentences.first().timeStamp;
    // A song that begins at once leaves no time for the credits, so its first line moves to 10 ms;
    // five credits then get 2 ms each.
    if (first < 1)
        first = 10;
    // The credits share the time before the first words: 8000 ms and four of them give starts at
    // 0, 2000, 4000 and 6000. They all lie before the first sentence, so the list stays sorted.
    const qint64 duration = first / credits.size();
    for (qsizetype i = 0; i < credits.size(); ++i) {
        Sentence credit{.timeStamp = i * duration, .text = credits[i]};
        // One region spans the whole credit, so that it is coloured like the sung lines. It lasts
        // at least 1 ms, even when the division gives 0, as with a first line at 3 ms and five
        // credits.
        if (lyric.lrcType == LyricTypeTrc) {
            credit.isWordTimed = true;
            credit.regions = {{.charsCount = credits[i].size(), .duration = std::max<qint64>(duration, 1)}};
        }
        credit.setDuration(duration);
        lyric.sentences.insert(i, credit);
    }
}
