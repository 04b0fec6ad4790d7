#include "platform/widgets/LookStyle.h"

#include "platform/widgets/Look.h"

#include <QWidget>

using namespace Qt::StringLiterals;

LookStyle::LookStyle() : QProxyStyle(u"Fusion"_s) { }

QPalette LookStyle::standardPalette() const { return look::palette(); }

void LookStyle::polish(QWidget *widget)
{
    if (widget->property("band").toBool()) {
        QPalette palette = widget->palette();
        palette.setColor(QPalette::Window, look::band);
        palette.setColor(QPalette::WindowText, look::bandInk);
        palette.setColor(look::softRole, look::bandInkSoft);
        widget->setPalette(palette);
        widget->setAutoFillBackground(true);
    }
    QProxyStyle::polish(widget);
}

int LookStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_ScrollBarExtent: return look::scrollBar;
    case PM_TreeViewIndentation: return look::treeIndent;
    default: return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int LookStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
    QStyleHintReturn *returned) const
{
    switch (hint) {
    case SH_ItemView_ActivateItemOnSingleClick: return 0;
    case SH_Menu_FlashTriggeredItem: return 0;
    case SH_Widget_Animate:
    case SH_Widget_Animation_Duration: return 0;
    default: return QProxyStyle::styleHint(hint, option, widget, returned);
    }
}
