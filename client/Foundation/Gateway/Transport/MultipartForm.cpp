#include "MultipartForm.h"

#include <algorithm>

namespace {

// A quote or a line break in a name would end the header line early.
QByteArray quoted(const QString& name) {
    QByteArray text = name.toUtf8();
    text.replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A");
    return '"' + text + '"';
}

QByteArray fieldHead(const QString& name) {
    return "Content-Disposition: form-data; name=" + quoted(name) + "\r\n\r\n";
}

} // namespace

void MultipartForm::addField(const QString& name, const QString& value) {
    fields_.append({fieldHead(name), value.toUtf8()});
}

void MultipartForm::setField(const QString& name, const QString& value) {
    fields_.removeIf([head = fieldHead(name)](const Part& part) { return part.head == head; });
    addField(name, value);
}

void MultipartForm::addFile(const QString& name, const QString& fileName, const QByteArray& data,
                            const QByteArray& contentType) {
    files_.append({"Content-Disposition: form-data; name=" + quoted(name) + "; filename=" + quoted(fileName) +
                       "\r\nContent-Type: " + contentType + "\r\n\r\n",
                   data});
}

// The fixed boundary, made longer only when a part contains it.
QByteArray MultipartForm::boundary() const {
    const QByteArray fixed = "0xIsWjBgShCtMwW";
    const auto contains = [](const QList<Part>& parts, const QByteArray& text) {
        return std::any_of(parts.begin(), parts.end(),
                           [&](const Part& part) { return part.content.contains(text); });
    };
    QByteArray boundary = fixed;
    for (int suffix = 1; contains(fields_, boundary) || contains(files_, boundary); ++suffix)
        boundary = fixed + QByteArray::number(suffix);
    return boundary;
}

MultipartForm::Encoded MultipartForm::encode() const {
    const QByteArray boundary = this->boundary();
    QByteArray body = "--" + boundary;
    for (const Part& part : fields_ + files_)
        body += "\r\n" + part.head + part.content + "\r\n--" + boundary;
    return {"multipart/form-data; charset=utf-8; boundary=" + boundary, body + "--\r\n"};
}
