#pragma once

#include <QImage>
#include <QString>

// The tags of one audio file. For one thread at a time.
class LQTagLibWrapper {
public:
    struct Texts {
        QString title, artist, album, genre, comment;
        uint year = 0, track = 0;
        bool operator==(const Texts&) const = default;
    };

    explicit LQTagLibWrapper(const QString& path) : path_(path) {}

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
    // would make it unplayable. False: the file couldn't be written.
    bool save(bool force = false);

    // For good: a save() under way doesn't bring the file back.
    static bool removeFile(const QString& path);

private:
    struct Source {
        QByteArray bytes;
        QString text; // when the file itself says what it is
    };
    QString decode(const Source& source) const;
    void loadTags();

    QString path_;
    QString encoding_, originEncoding_;
    quint64 length_ = 0;
    bool isLengthWrong_ = false;
    QByteArray picture_;
    Source sources_[5];
    Texts read_;
};
