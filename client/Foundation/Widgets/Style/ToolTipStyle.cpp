#include "ToolTipStyle.h"

#include "LQStyle.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/WindowEffects.h"

#include <QPainter>
#include <QStyleOption>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {
constexpr double cornerRadius = 4;
constexpr int roomAroundText = 6;
} // namespace

QString ToolTipStyle::plainText(QString text) {
    // A character without width after the ones that make Qt look for a tag.
    return text.replace(u"<"_s, u"<\u200B"_s).replace(u"&lt;"_s, u"&\u200Blt;"_s);
}

void ToolTipStyle::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    if (widget->inherits("QTipLabel"))
        widget->setAttribute(Qt::WA_TranslucentBackground);
}

int ToolTipStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    return metric == PM_ToolTipLabelFrameWidth ? roomAroundText
                                               : QProxyStyle::pixelMetric(metric, option, widget);
}

int ToolTipStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                            QStyleHintReturn* result) const {
    if (hint != SH_ToolTip_Mask || platform::canSeeThroughWindows())
        return QProxyStyle::styleHint(hint, option, widget, result);
    auto* const mask = qstyleoption_cast<QStyleHintReturnMask*>(result);
    if (!mask)
        return 0;
    // The corners would be black.
    mask->region = LQWindow::roundedRegion(option->rect, cornerRadius);
    return 1;
}

void ToolTipStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                                 const QWidget* widget) const {
    if (element != PE_PanelTipLabel)
        return QProxyStyle::drawPrimitive(element, option, painter, widget);
    const auto style = LQStyle::currentStyle();
    painter->save();
    if (!platform::canSeeThroughWindows()) // else pixels half covered by the corners are black
        painter->fillRect(option->rect, style->CL3);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(style->CL3);
    painter->setBrush(style->CC2);
    painter->drawRoundedRect(QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);
    painter->restore();
}
