/*
 * Encodes a text as a QR code and paints it, centred, into a square image in whole device pixels.
 */
#include "QRCode.h"

#include <QPainter>

#include <memory>
#include <qrencode.h>

namespace {
constexpr int margin = 1; // modules
constexpr QRgb ink = qRgb(0x4D, 0x4D, 0x4D);
} // namespace

QImage qrCode(const QString& text, int points, double scale) {
    const QByteArray bytes = text.toUtf8();
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
        bytes.isEmpty() ? nullptr : QRcode_encodeString8bit(bytes.constData(), 0, QR_ECLEVEL_M), QRcode_free);
    const int side = qRound(points * scale);
    // Rounds down: 168 pixels and a code 21 modules wide give 168 / 23 = 7 pixels each. The code
    // then takes 147, and start is 10.
    const int module = code ? side / (code->width + 2 * margin) : 0;
    if (module < 1)
        return {};
    QImage image(side, side, QImage::Format_RGB32);
    image.fill(Qt::white);
    const int start = (side - code->width * module) / 2;
    QPainter painter(&image);
    for (int y = 0; y < code->width; ++y) {
        for (int x = 0; x < code->width; ++x) {
            if (code->data[y * code->width + x] & 1)
                painter.fillRect(start + x * module, start + y * module, module, module, QColor(ink));
        }
    }
    painter.end();
    // Set only after painting, since the painter would otherwise scale the pixel coordinates used
    // above.
    image.setDevicePixelRatio(scale);
    return image;
}
