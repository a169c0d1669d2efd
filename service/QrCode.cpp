/*
 * Encodes a text as a QR code and paints it one pixel a module, with a margin, before enlarging it
 * to a PNG.
 */
#include "QrCode.h"

#include <QBuffer>
#include <QImage>

#include <algorithm>
#include <memory>

#include <qrencode.h>

namespace service {

std::string drawQrCode(const std::string& text, int side) {
    // Version 0 lets the library take the smallest code that fits.
    const std::unique_ptr<QRcode, void (*)(QRcode*)> code(
        QRcode_encodeString8bit(text.c_str(), 0, QR_ECLEVEL_M), QRcode_free);
    if (!code)
        return {};
    constexpr int quiet = 2; // modules around it
    QImage image(code->width + 2 * quiet, code->width + 2 * quiet, QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 0; y < code->width; ++y) {
        for (int x = 0; x < code->width; ++x) {
            // The lowest bit tells a dark module; the others describe its role.
            if (code->data[y * code->width + x] & 1)
                image.setPixel(x + quiet, y + quiet, 0xFF202020);
        }
    }
    // Below one pixel a module the code would lose modules, so a smaller side is raised to the
    // image's width.
    side = std::clamp(side, image.width(), 2000);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    // The default scaling doesn't smooth, which keeps the edges sharp.
    image.scaled(side, side).save(&buffer, "PNG");
    return bytes.toStdString();
}

} // namespace service
