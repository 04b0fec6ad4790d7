/*
 * Declares a proxy style whose overrides answer what a widget asks while it is prepared, measured,
 * laid out, painted or used. QProxyStyle passes whatever is not overridden here on to its base
 * style.
 */
#pragma once

#include <QProxyStyle>

// Paints everything that Qt asks a style for, with the values of Look.h. What several controls are made of stands in
// LookPaint.h.
class LookStyle : public QProxyStyle
{
public:
    LookStyle();

    QPalette standardPalette() const override;
    using QProxyStyle::polish;
    // The using line keeps the base overloads for the palette and the application visible, which
    // this override would otherwise hide.
    void polish(QWidget *widget) override;

    void drawPrimitive(
        PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    void drawControl(
        ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter,
        const QWidget *widget) const override;

    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override;
    int styleHint(
        StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *returned) const override;
    QSize sizeFromContents(
        ContentsType type, const QStyleOption *option, const QSize &contents, const QWidget *widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part,
        const QWidget *widget) const override;

protected:
    // Sees events just of objects this style was installed on as a filter; a true result keeps the
    // event from the watched object.
    bool eventFilter(QObject *watched, QEvent *event) override;
};
