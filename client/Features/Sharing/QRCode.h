#pragma once

#include <QImage>

// A QR code of the text, with its white margin, for a square of that many
// points. Null for an empty text and one that is too long. The modules are whole
// pixels, so that phones read it at any scale.
QImage qrCode(const QString& text, int points, double scale);
