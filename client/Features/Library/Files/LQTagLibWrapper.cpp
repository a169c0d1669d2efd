#include "LQTagLibWrapper.h"

#include "Base/Utils/CopyFile.h"
#include "FileIcon.h"
#include "LQLocalSongEncryptor.h"
#include "TagEncoding.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QHash>

#include <apefile.h>
#include <apetag.h>
#include <asffile.h>
#include <attachedpictureframe.h>
#include <commentsframe.h>
#include <fileref.h>
#include <flacfile.h>
#include <id3v2tag.h>
#include <infotag.h>
#include <mp4file.h>
#include <mpegfile.h>
#include <textidentificationframe.h>
#include <tfilestream.h>
#include <wavfile.h>
#include <xiphcomment.h>

#include <cstdio>
#include <mutex>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

QByteArray bytesOf(const TagLib::ByteVector& bytes) {
    return {bytes.data(), qsizetype(bytes.size())};
}

TagLib::String toTag(const QString& text) {
    return {text.toStdString(), TagLib::String::UTF8};
}

// Texts of WAVE files: as bytes, to be looked at like all others that don't say what they are.
class PlainInfo : public TagLib::RIFF::Info::StringHandler {
    TagLib::String parse(const TagLib::ByteVector& data) const override {
        return {data, TagLib::String::Latin1};
    }
};

// TagLib moves the sound to make room for tags, and doesn't see when the disk has none.
class CheckedStream : public TagLib::FileStream {
public:
    explicit CheckedStream(const QString& path)
        : FileStream(QFile::encodeName(path).constData()), written_(path) {
        isWhole_ = written_.open(QIODevice::ReadOnly | QIODevice::Unbuffered);
    }
    void writeBlock(const TagLib::ByteVector& data) override {
        const long place = tell();
        FileStream::writeBlock(data);
        seek(place + long(data.size())); // out of its buffer
        isWhole_ = isWhole_ && written_.seek(place) && written_.read(data.size()) == bytesOf(data);
    }
    bool isWhole() const { return isWhole_; }

private:
    QFile written_;
    bool isWhole_;
};

// A file's name or stream.
template <class Source>
TagLib::FileRef open(Source source, bool withLength) {
    [[maybe_unused]] static const bool installed = [] {
        static const PlainInfo handler;
        TagLib::RIFF::Info::Tag::setStringHandler(&handler);
        return true;
    }();
    return TagLib::FileRef(source, withLength, TagLib::AudioProperties::Average);
}

TagLib::ID3v2::Tag* id3v2(TagLib::File* file) {
    if (auto* const mpeg = dynamic_cast<TagLib::MPEG::File*>(file))
        return mpeg->hasID3v2Tag() ? mpeg->ID3v2Tag() : nullptr;
    if (auto* const wave = dynamic_cast<TagLib::RIFF::WAV::File*>(file))
        return wave->hasID3v2Tag() ? wave->ID3v2Tag() : nullptr;
    if (auto* const flac = dynamic_cast<TagLib::FLAC::File*>(file))
        return flac->hasID3v2Tag() ? flac->ID3v2Tag() : nullptr;
    return nullptr;
}

// The tag of a kind that is always Unicode.
TagLib::Tag* unicodeTag(TagLib::File* file) {
    if (auto* const mpeg = dynamic_cast<TagLib::MPEG::File*>(file))
        return mpeg->hasAPETag() ? mpeg->APETag() : nullptr;
    if (auto* const flac = dynamic_cast<TagLib::FLAC::File*>(file))
        return flac->hasXiphComment() ? flac->xiphComment() : nullptr;
    if (auto* const ape = dynamic_cast<TagLib::APE::File*>(file))
        return ape->hasAPETag() ? ape->APETag() : nullptr;
    return dynamic_cast<TagLib::RIFF::WAV::File*>(file) ? nullptr : file->tag();
}

// Of a WAVE file's two tags TagLib shows one alone, also when it is empty.
TagLib::String textOf(TagLib::File* file, TagLib::String (TagLib::Tag::*read)() const) {
    const TagLib::String text = (file->tag()->*read)();
    const auto* const wave = dynamic_cast<TagLib::RIFF::WAV::File*>(file);
    return text.isEmpty() && wave && wave->hasInfoTag() ? (wave->InfoTag()->*read)() : text;
}

TagLib::String::Type encodingOf(const TagLib::ID3v2::Frame* frame) {
    if (const auto* const comment = dynamic_cast<const TagLib::ID3v2::CommentsFrame*>(frame))
        return comment->textEncoding();
    const auto* const text = dynamic_cast<const TagLib::ID3v2::TextIdentificationFrame*>(frame);
    return text ? text->textEncoding() : TagLib::String::Latin1;
}

struct Field {
    TagLib::String (TagLib::Tag::*read)() const;
    const char* frame; // of an ID3v2 tag
    int weight;        // in the sample for the character set
};
const Field fields[] = {{&TagLib::Tag::title, "TIT2", 3},
                        {&TagLib::Tag::artist, "TPE1", 3},
                        {&TagLib::Tag::album, "TALB", 2},
                        {&TagLib::Tag::genre, "TCON", 1},
                        {&TagLib::Tag::comment, "COMM", 1}};

bool saysWhatItIs(TagLib::File* file, const Field& field, const TagLib::String& text) {
    if (text.isAscii() || !text.isLatin1())
        return true;
    if (const auto* const tag = id3v2(file); tag && (tag->*field.read)() == text) {
        const auto& frames = tag->frameListMap()[field.frame];
        return !frames.isEmpty() && encodingOf(frames.front()) != TagLib::String::Latin1;
    }
    const auto* const tag = unicodeTag(file);
    return tag && (tag->*field.read)() == text;
}

// Where an MP3 doesn't tell its length, TagLib takes the first frame's bit rate for that of all.
// To count the frames takes ten times as long as to read the tags, so some have to differ first.
bool isRateMisjudged(TagLib::File* file) {
    auto* const mpeg = dynamic_cast<TagLib::MPEG::File*>(file);
    const auto* const properties = mpeg ? mpeg->audioProperties() : nullptr;
    if (!properties || properties->xingHeader() || properties->bitrate() == 0)
        return false;
    constexpr int looks = 8; // at frames all over the file
    const long first = mpeg->firstFrameOffset(), size = mpeg->length() - first;
    for (int i = 1; first >= 0 && i < looks; ++i) {
        const long offset = mpeg->nextFrameOffset(first + size / looks * i);
        if (offset >= 0 && TagLib::MPEG::Header(mpeg, offset, false).bitrate() != properties->bitrate())
            return true;
    }
    return false;
}

QByteArray pictureIn(TagLib::File* file) {
    using namespace TagLib;
    ByteVector picture;
    if (const auto* const tag = id3v2(file))
        for (const auto* const frame : tag->frameListMap()["APIC"])
            if (const auto* const cover = dynamic_cast<const ID3v2::AttachedPictureFrame*>(frame))
                picture = cover->picture();
    if (auto* const flac = dynamic_cast<FLAC::File*>(file))
        for (const auto* const cover : flac->pictureList())
            picture = cover->data();
    if (const auto* const mp4 = dynamic_cast<MP4::File*>(file); mp4 && mp4->tag())
        for (const auto& cover : mp4->tag()->item("covr").toCoverArtList())
            picture = cover.data();
    if (const auto* const asf = dynamic_cast<ASF::File*>(file); asf && asf->tag())
        for (const auto& cover : asf->tag()->attribute("WM/Picture"))
            picture = cover.toPicture().picture();
    if (const auto* const ape = dynamic_cast<APE::Tag*>(unicodeTag(file))) {
        // A file name, a zero, the picture.
        const ByteVector item = ape->itemListMap()["COVER ART (FRONT)"].binaryData();
        if (const int end = item.find('\0'); end >= 0)
            picture = item.mid(uint(end) + 1);
    }
    return bytesOf(picture);
}

// Whether the file changes by it.
bool addCover(TagLib::File* file, const QImage& image) {
    auto* const mpeg = dynamic_cast<TagLib::MPEG::File*>(file);
    auto* const tag = mpeg && !image.isNull() ? mpeg->ID3v2Tag(true) : nullptr;
    if (!tag)
        return false;
    QByteArray png;
    QBuffer buffer(&png);
    image.save(&buffer, "PNG");
    const TagLib::ByteVector picture(png.constData(), uint(png.size()));
    for (const auto* const frame : tag->frameListMap()["APIC"])
        if (const auto* const cover = dynamic_cast<const TagLib::ID3v2::AttachedPictureFrame*>(frame);
            cover && cover->picture() == picture)
            return false;
    auto cover = std::make_unique<TagLib::ID3v2::AttachedPictureFrame>();
    cover->setMimeType("image/png");
    cover->setPicture(picture);
    tag->addFrame(cover.release());
    return true;
}

// Held while a file takes its new form, or goes.
std::mutex replacing;
// How many files have gone from a path. Nothing else tells the next one reliably: many disks count
// whole seconds, and give a file's number away again.
QHash<QString, int> removals;

} // namespace

LQTagLibWrapper::LQTagLibWrapper(const QString& path) : path_(path) {
    const std::lock_guard lock(replacing);
    removals_ = removals.value(path);
}

bool LQTagLibWrapper::whilePresent(const std::function<bool()>& change) const {
    const std::lock_guard lock(replacing);
    return removals.value(path_) == removals_ && QFile::exists(path_) && change();
}

bool LQTagLibWrapper::removeFile(const QString& path) {
    const std::lock_guard lock(replacing);
    ++removals[path];
    FileIcon::set(path, {});
    return QFile::remove(path);
}

void LQTagLibWrapper::readFile() {
    const TagLib::FileRef file = open(QFile::encodeName(path_).constData(), true);
    if (file.isNull() || !file.tag())
        return;
    QByteArray sample;
    Source* source = sources_;
    for (const Field& field : fields) {
        const TagLib::String text = textOf(file.file(), field.read);
        if (saysWhatItIs(file.file(), field, text))
            *source = {{}, QString::fromStdWString(text.toWString())};
        else
            *source = {TagEncoding::withoutCutLetter(bytesOf(text.data(TagLib::String::Latin1))), {}};
        sample += source->bytes.repeated(field.weight);
        ++source;
    }
    encoding_ = originEncoding_ = TagEncoding::detect(sample);
    loadTags();
    texts.year = file.tag()->year();
    texts.track = file.tag()->track();
    read_ = texts;
    if (file.audioProperties())
        length_ = quint64(std::max(0, file.audioProperties()->lengthInSeconds()));
    isLengthWrong_ = isRateMisjudged(file.file());
    picture_ = pictureIn(file.file());
}

QString LQTagLibWrapper::decode(const Source& source) const {
    return source.bytes.isEmpty() ? source.text : TagEncoding::decode(source.bytes, encoding_);
}

void LQTagLibWrapper::loadTags() {
    texts.title = decode(sources_[0]);
    texts.artist = decode(sources_[1]);
    texts.album = decode(sources_[2]);
    texts.genre = decode(sources_[3]);
    texts.comment = decode(sources_[4]);
}

void LQTagLibWrapper::setEncoding(const QString& name) {
    if (name == encoding_)
        return;
    encoding_ = name;
    const bool edited = texts != read_;
    loadTags();
    if (!edited)
        read_ = texts;
}

bool LQTagLibWrapper::save(bool force) {
    const bool writesTexts = force || texts != read_ || encoding_ != originEncoding_;
    if ((!writesTexts && artwork.isNull()) || LQLocalSongEncryptor::isEncrypted(path_))
        return true;
    static std::mutex mutex; // never two over one temporary file
    const std::lock_guard lock(mutex);
    const QFileInfo place(path_);
    // Hidden: no scan takes it for a song. What a killed client left is the next one's to replace.
    const QString copy = u"%1/.tagging.%2"_s.arg(place.path(), place.suffix());
    const auto fileName = [](const QString& path) { return QFile::encodeName(path).toStdString(); };
    if (copyFile(fileName(path_), fileName(copy)))
        return QFile::remove(copy), false;
    bool saved = false;
    std::optional<CheckedStream> stream(copy);
    if (TagLib::FileRef file = open(&*stream, false); !file.isNull() && file.tag()) {
        if (writesTexts) {
            file.tag()->setTitle(toTag(texts.title));
            file.tag()->setArtist(toTag(texts.artist));
            file.tag()->setAlbum(toTag(texts.album));
            file.tag()->setGenre(toTag(texts.genre));
            file.tag()->setComment(toTag(texts.comment));
            file.tag()->setYear(texts.year);
            file.tag()->setTrack(texts.track);
        }
        const bool addsCover = addCover(file.file(), artwork);
        saved = (writesTexts || addsCover) && file.save() && stream->isWhole();
        if (!writesTexts && !addsCover) {
            QFile::remove(copy);
            return true;
        }
    }
    stream.reset(); // closes the file
    saved = saved && !flushToDisk(fileName(copy)); // it may replace the only copy of a download
    const auto replace = [&] { return std::rename(fileName(copy).c_str(), fileName(path_).c_str()) == 0; };
    if (saved && whilePresent(replace)) {
        read_ = texts;
        originEncoding_ = encoding_;
        return true;
    }
    QFile::remove(copy);
    return false;
}
