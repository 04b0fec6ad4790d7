#include "client/shell/GoodsNote.h"

#include "platform/data/Format.h"

using namespace Qt::StringLiterals;

QString goodsNote(const QList<Values> &lines)
{
    QStringList names, goods;
    QHash<QString, double> pieces;
    double money = 0;
    for (const Values &line : lines) {
        if (const QString name = line.value(u"spmch").toString().trimmed(); !name.isEmpty()) {
            if (!names.contains(name))
                names += name;
            pieces[name] += line.value(u"shl").toDouble();
        }
        money += line.value(u"sshje").toDouble();
    }
    for (const QString &name : std::as_const(names))
        goods += name + u' ' + formatted(pieces.value(name));
    return goods.join(u'、') + (money == 0 ? QString() : u" 共 %1 元"_s.arg(asMoney(money)));
}
