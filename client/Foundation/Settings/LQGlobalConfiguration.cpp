#include "LQGlobalConfiguration.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

const QString frameKey = u"desktopLyricFrame"_s;

QString textOf(double value) {
    return QString::number(value, 'g', QLocale::FloatingPointShortest);
}

} // namespace

QRectF LQGlobalConfiguration::desktopLyricFrame() {
    static const QRegularExpression form(
        u"^\\{\\{([^,{}]+), ?([^,{}]+)\\}, ?\\{([^,{}]+), ?([^,{}]+)\\}\\}$"_s);
    const auto parts = form.match(LQConfigService::configForKey(frameKey).toString());
    const auto number = [&](int part) { return parts.captured(part).toDouble(); };
    return {number(1), number(2), number(3), number(4)};
}

void LQGlobalConfiguration::setDesktopLyricFrame(const QRectF& frame) {
    LQConfigService::setConfig(u"{{%1, %2}, {%3, %4}}"_s.arg(textOf(frame.x()), textOf(frame.y()),
                                                             textOf(frame.width()), textOf(frame.height())),
                               frameKey);
}
