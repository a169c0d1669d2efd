#pragma once

#include <QByteArray>

// What telemetry packages are compressed against: the texts that most of them
// hold, the likeliest last. Sender and receiver must have the same 1,024 bytes.
inline QByteArray telemetryDictionary() {
    constexpr char likely[] =
        "||Default||Page_Jx||Button-||custom||error||success||failed||timeout||offline||"
        "0123456789abcdef||x86_64||aarch64||2560*1400||1366*728||1920*1040||1920*1080||"
        "en-US||zh-CN||zh-Hans-CN||Fedora Linux||Ubuntu||Debian GNU/Linux||12||"
        "PeloraMac||61006||H4sIAAAAAAAAA||-||-||"
        "-||WiFi||Unknown||内部灰度||20000001||7.0.6||-||Default||-||-||"
        "iPhone OS||iOS||Rest1.0.0||5.0.1||-||-||-||-||-||";
    return QByteArray(likely).rightJustified(1024, '|');
}
