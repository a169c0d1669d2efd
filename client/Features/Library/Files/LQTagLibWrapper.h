#pragma once

#include <QImage>
#include <QString>

#include <functional>

// The tags of one audio file. For one thread at a time.
class LQTagLibWrapper {
public:
    struct Texts {
        QString title, artist, album, genre, comment;
        uint year = 0, track = 0;
        bool operator==(const Texts&) const = default;
    };

    // The file that is there now: once removeFile() has taken it, another one may get its path.
    explicit LQTagLibWrapper(const QString& path);
    const QString& path() const { return path_; }

    // Leaves everything empty for a file that nobody can read.
    void readFile();
    Texts texts;
    quint64 length() const { return length_; }             // seconds
    bool isLengthWrong() const { return isLengthWrong_; }  // only a count of all frames tells it
    const QByteArray& picture() const { return picture_; } // the cover within the file, as it stands there
    const QString& encoding() const { return encoding_; }  // of texts that don't say it themselves
    void setEncoding(const QString& name);                 // reads those texts anew

    QImage artwork; // for save(): a cover to add

    // Writes the texts, as Unicode, when they were changed or read in another encoding
    // than at first; MP3 files also get the cover, unless they have that very one. The
    // file is replaced as a whole. A scrambled song stays as it is, since a tag
    // would make it unplayable. False: the file couldn't be written, or has gone.
    bool save(bool force = false);
    // Changes something that belongs to the file, which can't be removed meanwhile. False: it has
    // gone, or the change says so.
    bool whilePresent(const std::function<bool()>& change) const;

    // With its icon, and for good: a save() under way doesn't bring the file back.
    static bool removeFile(const QString& path);

private:
    struct Source {
        QByteArray bytes;
        QString text; // when the file itself says what it is
    };
    QString decode(const Source& source) const;
    void loadTags();

    QString path_;
    int removals_;
    QString encoding_, originEncoding_;
    quint64 length_ = 0;
    bool isLengthWrong_ = false;
    QByteArray picture_;
    Source sources_[5];
    Texts read_;
};
