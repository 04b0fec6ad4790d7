#pragma once

#include <QProxyStyle>

// Paints everything that Qt asks a style for. See Look.h for the values.
class LookStyle : public QProxyStyle
{
public:
    LookStyle();

    QPalette standardPalette() const override;
    using QProxyStyle::polish;
    void polish(QWidget *widget) override;
    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override;
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
        QStyleHintReturn *returned) const override;
};
