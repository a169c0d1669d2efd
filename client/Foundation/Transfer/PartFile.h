#pragma once

#include <QFile>
#include <QUrl>

#include <optional>

// The body of an unfinished transfer, and which version of which address it
// belongs to. Bytes of two versions never meet in it.
class PartFile {
public:
    explicit PartFile(const QString& path);

    // Bytes that a transfer of this address can go on from; 0 after a restart without them.
    qint64 resumableSize(const QUrl& url) const;
    // For "If-Range": the answer is the rest only if the version is still this one.
    QByteArray validator() const { return validator_; }

    // Both false when the disk refuses.
    [[nodiscard]] bool startAfresh(const QUrl& url, const QByteArray& validator);
    [[nodiscard]] bool goOn();
    [[nodiscard]] bool write(const QByteArray& bytes);

    qint64 size() const { return file_.size(); }
    int errorCode() const { return file_.error(); }
    QString errorString() const { return file_.errorString(); }
    void close() { file_.close(); }
    // The file is whole and now just a file.
    void forgetOrigin();
    static void remove(const QString& path);

private:
    QFile file_;
    QUrl url_;
    QByteArray validator_;
};
