#pragma once

#include "platform/widgets/Look.h"

#include <QFont>
#include <QStyleOption>

class QPainter;

// What the controls of LookStyle are made of.

// "保存(&S)" or "保存(F6)": the key is painted small behind the text. "班组\tF1": it stands before the text.
struct Caption
{
    QString text;
    QString key;
    bool keyFirst = false;
};
Caption captionOf(const QString &text);
QSize captionSize(const QString &text, const QFont &font);
void paintCaption(QPainter *painter, const QRect &room, const QString &text, const QFont &font, const QColor &ink,
    const QColor &keyInk, Qt::Alignment alignment = Qt::AlignCenter);

void paintBox(QPainter *painter, const QRect &rect, const QColor &fill, const QColor &frame, int frameWidth = 1);
void paintArrow(QPainter *painter, const QRect &rect, Qt::ArrowType direction, const QColor &ink);
void paintCross(QPainter *painter, const QRect &rect, const QColor &ink);
void paintTick(QPainter *painter, const QRect &rect, const QColor &ink);

// Frame and ground of whatever is typed into.
void paintField(QPainter *painter, const QStyleOption &option, const QWidget *widget);
void paintButton(QPainter *painter, const QStyleOptionButton &option);
void paintButtonLabel(QPainter *painter, const QStyleOptionButton &option);
void paintCheckBox(QPainter *painter, const QStyleOption &option);
void paintRadioButton(QPainter *painter, const QStyleOption &option);
bool hasMenuArrow(const QStyleOptionToolButton &option); // not on a band
void paintToolButton(QPainter *painter, const QStyleOptionToolButton &option, const QWidget *widget);
void paintTab(QPainter *painter, const QStyleOptionTab &option, const QWidget *widget);
void paintTitle(QPainter *painter, const QStyleOptionHeader &option);
void paintTitleLabel(QPainter *painter, const QStyleOptionHeader &option);
void paintMenuItem(QPainter *painter, const QStyleOptionMenuItem &option);
void paintMenuBarItem(QPainter *painter, const QStyleOptionMenuItem &option, const QWidget *widget);
void paintScrollBar(QPainter *painter, const QStyleOptionSlider &option, const QRect &slider);
void paintProgress(QPainter *painter, const QStyleOptionProgressBar &option);

// The ground of a row or item of a view, without that of the data.
void paintRowMark(QPainter *painter, const QRect &rect, bool hasFocus, bool withBar);
