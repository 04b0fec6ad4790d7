#include "client/shell/GoodsNote.h"

#include "platform/data/Format.h"

using namespace Qt::StringLiterals;

QString goodsNote(const QList<Values> &lines)
{
    QStringList goods;
    double money = 0;
    for (const Values &line : lines) {
        if (const QString name = line.value(u"spmch").toString().trimmed(); !name.isEmpty())
            goods += name + u' ' + formatted(line.value(u"shl").toDouble());
        money += line.value(u"sshje").toDouble();
    }
    return goods.join(u'、') + (money == 0 ? QString() : u" 共 %1 元"_s.arg(asMoney(money)));
}
