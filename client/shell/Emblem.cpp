#include "client/shell/Emblem.h"

#include "platform/widgets/Look.h"

#include <QPainter>

void paintEmblem(QPainter &painter, const QRectF &place)
{
    const qreal unit = place.width() / 10;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::surface);
    painter.drawRoundedRect(place, unit * 2, unit * 2);
    painter.setBrush(look::band);
    painter.translate(place.topLeft());
    painter.drawRoundedRect(QRectF(unit * 4, unit * 2, unit * 2, unit * 6), unit / 2, unit / 2);
    painter.drawRoundedRect(QRectF(unit * 2, unit * 4, unit * 6, unit * 2), unit / 2, unit / 2);
    painter.restore();
}

EmblemPanel::EmblemPanel(const QString &program, const QString &shop, QWidget *parent)
    : QWidget(parent)
    , m_program(program)
    , m_shop(shop)
{
}

void EmblemPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), look::band);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::band.lighter(125));
    painter.drawRoundedRect(QRect(width() - 74, height() - 134, 60, 200), 8, 8);
    painter.drawRoundedRect(QRect(width() - 148, height() - 60, 220, 58), 8, 8);
    paintEmblem(painter, QRectF(28, 38, 44, 44));

    const auto write = [&](const QString &text, int size, const QColor &colour, int top) {
        QFont font = this->font();
        font.setPixelSize(size);
        painter.setFont(font);
        painter.setPen(colour);
        const QString shown = painter.fontMetrics().elidedText(text, Qt::ElideRight, width() - 40);
        painter.drawText(QRect(28, top, width() - 40, size * 2), Qt::AlignVCenter, shown);
    };
    write(m_program, 22, look::bandInk, 92);
    write(m_shop, look::labelSize, look::bandInkSoft, 130);
}
