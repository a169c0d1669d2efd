#pragma once

#include <QByteArray>
#include <QString>

// A "multipart/form-data" body: fields first, then files, each in the order
// added.
class MultipartForm {
public:
    void addField(const QString& name, const QString& value);
    // In place of all fields of that name.
    void setField(const QString& name, const QString& value);
    void addFile(const QString& name, const QString& fileName, const QByteArray& data,
                 const QByteArray& contentType = "application/octet-stream");

    bool isEmpty() const { return fields_.isEmpty() && files_.isEmpty(); }

    struct Encoded {
        QByteArray contentType;
        QByteArray body;
    };
    Encoded encode() const;

private:
    struct Part {
        QByteArray head;
        QByteArray content;
    };
    QByteArray boundary() const;

    QList<Part> fields_;
    QList<Part> files_;
};
