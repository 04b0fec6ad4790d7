#include "exchange/nodes/TaskGoods.h"

using namespace Qt::StringLiterals;

void put(TParcel &task, const QList<TaskGoods> &goods)
{
    for (const TaskGoods &each : goods) {
        switch (each.form) {
        case TaskGoods::Plain:
            task.set(each.name, each.value);
            break;
        case TaskGoods::Ansi:
            task.PutAnsiStringGoods(each.name, toCodePage(each.value.toString()));
            break;
        case TaskGoods::Secret:
            task.PutEncryptStringGoods(each.name, toCodePage(each.value.toString()));
            break;
        case TaskGoods::Byte:
            task.PutByteGoods(each.name, quint8(each.value.toInt()));
            break;
        }
    }
}

QString taskCode(int task, int step) { return u"02%1"_s.arg(task * 100 + step, 5, 10, QChar(u'0')); }

QString secretText(const TParcel &parcel, QStringView name) { return fromCodePage(parcel.GetEncryptStringGoods(name)); }
