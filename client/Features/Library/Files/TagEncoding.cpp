#include "TagEncoding.h"

#include <QStringDecoder>

#include <uchardet/uchardet.h>

using namespace Qt::StringLiterals;

namespace {

bool isUtf8(const QByteArray& text) {
    return !TagEncoding::decode(text, u"UTF-8"_s).isNull();
}

// Chinese texts of two bytes a letter, without a single letter of a Western set between them.
// Those of the first set begin at A1; what came later, as most traditional letters, at 80.
bool isInHighPairs(const QByteArray& text, unsigned char lowest = 0xA1) {
    const auto isHigh = [lowest](char byte) { return static_cast<unsigned char>(byte) >= lowest; };
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (static_cast<unsigned char>(text[i]) < 0x80)
            continue;
        if (!isHigh(text[i]) || i + 1 == text.size() || !isHigh(text[i + 1]))
            return false;
        ++i;
    }
    return true;
}

// "Grüße" and "Don't" with a round apostrophe are pairs of that kind as well, but of rare letters alone.
bool isInSmallLatinLetters(const QByteArray& text) {
    return std::ranges::all_of(text, [](char character) {
        const auto byte = static_cast<unsigned char>(character);
        return byte < 0x80 || (byte >= 0x91 && byte <= 0x97) || byte >= 0xDF; // quotes and dashes; from ß
    });
}

// As in "Señorita": the detector takes it for a Baltic letter as readily as for a Western one.
bool hasOneHighLetter(const QByteArray& text) {
    const auto isHigh = [](char byte) { return static_cast<unsigned char>(byte) >= 0x80; };
    const auto first = std::ranges::find_if(text, isHigh);
    return std::all_of(first, text.end(), [&](char byte) { return !isHigh(byte) || byte == *first; });
}

// Chinese read as a Western set has signs between its letters, "°®Äă", names of songs hardly ever.
bool hasSigns(const QString& text) {
    return std::ranges::any_of(text,
                               [](QChar letter) { return letter.unicode() >= 0x80 && !letter.isLetter(); });
}

QString ask(const QByteArray& text) {
    const std::unique_ptr<uchardet, decltype(&uchardet_delete)> detector(uchardet_new(), uchardet_delete);
    if (uchardet_handle_data(detector.get(), text.constData(), size_t(text.size())) != 0)
        return {};
    uchardet_data_end(detector.get());
    return QString::fromLatin1(uchardet_get_charset(detector.get())).toUpper();
}

} // namespace

QByteArray TagEncoding::withoutCutLetter(const QByteArray& text) {
    constexpr qsizetype shortestLimit = 28; // of a comment that leaves room for the track's number
    const auto isAscii = [](const QByteArray& bytes) {
        return std::ranges::none_of(bytes,
                                    [](char byte) { return static_cast<unsigned char>(byte) >= 0x80; });
    };
    if (text.size() < shortestLimit || isUtf8(text) || isInHighPairs(text))
        return text;
    for (qsizetype missing = 1; missing <= 3; ++missing) {
        const QByteArray whole = text.chopped(missing);
        if (!isAscii(whole) && (isUtf8(whole) || (missing == 1 && isInHighPairs(whole))))
            return whole;
    }
    return text;
}

QString TagEncoding::detect(const QByteArray& texts) {
    if (isUtf8(texts))
        return u"UTF-8"_s;
    const QString answer = ask(texts);
    if (answer == "GB2312"_L1 || answer == "GBK"_L1)
        return u"GB18030"_s;
    // Latin-1 has no letters from 80 to 9F.
    const bool isLatin = std::ranges::none_of(texts, [](char byte) {
        return static_cast<unsigned char>(byte) >= 0x80 && static_cast<unsigned char>(byte) < 0xA0;
    });
    const bool isBaltic =
        answer == "ISO-8859-4"_L1 || answer == "ISO-8859-10"_L1 || answer == "ISO-8859-13"_L1;
    // Few letters are too little for the detector: it then names whatever has them.
    const bool isGuess = answer.isEmpty() || answer == "UTF-8"_L1 || answer == "ASCII"_L1 ||
                         answer == "VISCII"_L1 || answer.startsWith("IBM"_L1) ||
                         (isBaltic && hasOneHighLetter(texts));
    if (isInSmallLatinLetters(texts))
        return isGuess || answer.startsWith("MAC-CENTRAL"_L1) ? u"WINDOWS-1252"_s : answer;
    if ((isGuess || answer.startsWith("ISO-8859-"_L1) || answer.startsWith("MAC-"_L1) ||
         answer == "WINDOWS-1252"_L1 || answer == "WINDOWS-1253"_L1 || answer == "WINDOWS-1258"_L1 ||
         (answer == "WINDOWS-1250"_L1 && hasSigns(TagEncoding::decode(texts, answer)))) &&
        isInHighPairs(texts, 0x80))
        return u"GB18030"_s;
    if (isGuess && !isLatin && !TagEncoding::decode(texts, u"GB18030"_s).isNull())
        return u"GB18030"_s;
    return isGuess ? u"ISO-8859-1"_s : answer;
}

QString TagEncoding::decode(const QByteArray& text, const QString& encoding) {
    // The detector's own name for the Korean set isn't the usual one.
    const QByteArray name = encoding == "UHC"_L1 ? "windows-949"_ba : encoding.toLatin1();
    QStringDecoder decoder(name.constData(), QStringDecoder::Flag::Stateless);
    const QString result = decoder.isValid() ? QString(decoder.decode(text)) : QString();
    return decoder.hasError() || result.contains(QChar::ReplacementCharacter) ? QString() : result;
}
