#pragma once

#include <QProxyStyle>

// Draws tool tips, the pages' too, like the application's menus. For the whole
// application: a tool tip takes no other one's style.
class ToolTipStyle : public QProxyStyle {
    Q_OBJECT
public:
    // For names from outside: Qt takes what looks like HTML for it. Shows the text as it is.
    static QString plainText(QString text);

    void polish(QWidget* widget) override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;

protected:
    using QProxyStyle::polish;
};
