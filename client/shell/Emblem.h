#pragma once

#include <QWidget>

// The white cross of the program, `size` pixels wide.
void paintEmblem(QPainter &painter, const QRectF &place);

// The dark side of the login: emblem, name of the program, name of the shop.
class EmblemPanel : public QWidget
{
public:
    EmblemPanel(const QString &program, const QString &shop, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_program, m_shop;
};
